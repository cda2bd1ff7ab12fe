import { observer } from 'mobx-react-lite'
import { Suspense, useEffect, useState } from 'react'
import { afterList } from '#im/conversations/conversation-list.ts'
import { session } from '#im/session.ts'
import { Badge } from '#ui/badge.tsx'
import { FailureBoundary } from '#ui/failure-boundary.tsx'
import { closeToFirstPage } from '#ui/navigation.tsx'
import { PageLoading } from '#ui/page-states.tsx'
import css from './main-page.module.css'
import { startMainPageServices } from './main-page-services.ts'
import { type Tab, tabs } from './tabs.tsx'

/** The others can wait until the first tab is there and can be used. */
const othersAfter = 500

/** The four tabs, all alive at once: each keeps its place while another one is shown. */
export default observer(function MainPage() {
  const [current, setCurrent] = useState('chats')
  const [allAlive, setAllAlive] = useState(false)
  const [leftAt] = useState(() => new Map(tabs.map(({ key }) => [key, Date.now()])))
  useEffect(startMainPageServices, [])
  useEffect(() => afterList(othersAfter, () => setAllAlive(true)), [])
  useEffect(() => {
    session.showTab = key => {
      closeToFirstPage()
      setCurrent(key)
      setAllAlive(true)
    }
  }, [])
  useEffect(() => {
    tabs.find(({ key }) => key === current)?.onReturn?.(Date.now() - (leftAt.get(current) ?? 0))
    return () => void leftAt.set(current, Date.now())
  }, [current, leftAt])
  const open = ({ key, onTapAgain }: Tab) => {
    if (key === current) onTapAgain?.()
    setCurrent(key)
    setAllAlive(true)
  }
  return (
    <div className={css.main}>
      <div className={css.tabs}>
        {tabs.map(({ key, View }) => (
          <div key={key} className={css.tab} data-shown={key === current || undefined} inert={key !== current}>
            <FailureBoundary>
              <Suspense fallback={<PageLoading />}>{(allAlive || key === current) && <View />}</Suspense>
            </FailureBoundary>
          </div>
        ))}
      </div>
      <nav className={css.bar}>
        {tabs.map(tab => (
          <BarItem key={tab.key} tab={tab} isCurrent={tab.key === current} onTap={() => open(tab)} />
        ))}
      </nav>
    </div>
  )
})

/** An observer of its own, so that a new count draws one item and not the tabs. */
const BarItem = observer(function BarItem({ tab, isCurrent, onTap }: { tab: Tab; isCurrent: boolean; onTap: () => void }) {
  const { label, Icon, count } = tab
  return (
    <button type="button" aria-current={isCurrent ? 'page' : undefined} onClick={onTap}>
      <span className={css.icon}>
        <Icon />
        <Badge count={count?.() ?? 0} />
      </span>
      {label()}
    </button>
  )
})
