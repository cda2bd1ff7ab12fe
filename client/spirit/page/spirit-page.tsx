import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import type { SpiritConfig, SpiritPair } from '#common/spirit/records.ts'
import { LoadedView } from '#ui/loaded.tsx'
import { usePage, usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { PullToRefresh } from '#ui/pull-to-refresh.tsx'
import { showAppToast } from '#ui/toast.tsx'
import { CareTiles } from './care-tiles.tsx'
import { GrowthCard } from './growth-card.tsx'
import { Hero } from './hero.tsx'
import { Hints } from './hints.tsx'
import { LevelUp } from './level-up.tsx'
import { Motes } from './motes.tsx'
import { Raising } from './raising.ts'
import { t } from './raising-texts.ts'
import css from './spirit-page.module.css'
import { WaitingCard } from './waiting-card.tsx'

export default observer(function SpiritPage({ peerAccount }: { peerAccount: string }) {
  const raising = usePageModel(() => new Raising(peerAccount))
  const { pair, reached } = raising
  const hero = useRef<HTMLDivElement>(null)
  const isSeen = useIsSeen(hero, pair !== undefined)
  const spirit = pair?.spirit?.status === 'GONE' ? undefined : pair?.spirit
  return (
    <Page ground="sky" title={!isSeen && (spirit ? `${spirit.name}  Lv.${spirit.level}` : t.title)}>
      <PullToRefresh onRefresh={() => raising.config.refresh()} />
      <Motes />
      <LoadedView of={raising.config}>
        {config =>
          pair ? (
            <div className={css.content}>
              <div ref={hero}>
                <Hero raising={raising} pair={pair} config={config} />
              </div>
              <Cards raising={raising} pair={pair} config={config} />
            </div>
          ) : (
            <Closed />
          )
        }
      </LoadedView>
      {reached && <LevelUp level={reached} />}
    </Page>
  )
})

const Cards = observer(function Cards(props: { raising: Raising; pair: SpiritPair; config: SpiritConfig }) {
  const { pair, config } = props
  const { spirit } = pair
  if (!spirit || spirit.status === 'GONE') return <WaitingCard pair={pair} />
  return (
    <>
      <GrowthCard spirit={spirit} pair={pair} config={config} />
      <Hints spirit={spirit} pair={pair} />
      <CareTiles {...props} spirit={spirit} />
    </>
  )
})

/** After a reload, say, on a day on which the operator has closed it. */
function Closed() {
  const page = usePage()
  useEffect(() => {
    showAppToast(t.closed)
    page.back()
  }, [page])
  return null
}

/** Once the spirit is scrolled away, the title bar says whose page it is. */
function useIsSeen(element: React.RefObject<Element | null>, isThere: boolean): boolean {
  const [isSeen, setSeen] = useState(true)
  useEffect(() => {
    if (!element.current || !isThere) return
    const watcher = new IntersectionObserver(([entry]) => entry && setSeen(entry.isIntersecting), { rootMargin: '-64px 0px 0px' })
    watcher.observe(element.current)
    return () => watcher.disconnect()
  }, [element, isThere])
  return isSeen
}
