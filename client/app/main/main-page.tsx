import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { afterList } from '#im/conversations/conversation-list.ts'
import { session } from '#im/session.ts'
import { youthMode } from '#im/youth-mode.ts'
import { closeToFirstPage, usePage } from '#ui/navigation.tsx'
import { TabPages } from '#ui/tab-pages.tsx'
import { startMainPageServices } from './main-page-services.ts'
import { type Tab, tabs } from './tabs.tsx'

/**
 * Milliseconds after the chat list has loaded. The contacts are rendered before that, because a slow phone needs seconds to sort
 * them.
 */
const allTabsAfter = 2500

/** The main page with its tabs. All tabs stay mounted, so each keeps its state while another one is shown. */
export default observer(function MainPage() {
  const page = usePage()
  const [chosen, setCurrent] = useState(page.kept.tab)
  const shown = tabs.filter(tab => !(tab.passesTime && youthMode.isOn))
  const current = shown.find(({ key }) => key === chosen)?.key ?? 'chats'
  const [ready, setReady] = useState(1)
  const [leftAt] = useState(() => new Map(tabs.map(({ key }) => [key, Date.now()])))
  useEffect(startMainPageServices, [])
  useEffect(() => afterList(0, () => setReady(2)), [])
  useEffect(() => afterList(allTabsAfter, () => setReady(tabs.length)), [])
  useEffect(() => {
    session.showTab = key => {
      if (tabs.some(tab => tab.key === key && tab.passesTime) && !youthMode.allows()) return
      closeToFirstPage()
      setCurrent(key)
    }
  }, [])
  useEffect(() => {
    tabs.find(({ key }) => key === current)?.onReturn?.(Date.now() - (leftAt.get(current) ?? 0))
    return () => void leftAt.set(current, Date.now())
  }, [current, leftAt])
  useEffect(() => {
    if (chosen) page.kept = { tab: chosen }
  }, [chosen, page])
  const open = ({ key, onTapAgain }: Tab) => {
    if (key === current) onTapAgain?.()
    setCurrent(key)
  }
  return <TabPages tabs={shown} current={current} onTap={open} ready={ready} />
})
