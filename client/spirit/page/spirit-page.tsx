import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { SpiritFace } from '#client/spirit/spirit-face.tsx'
import type { ChatSpirit, SpiritConfig, SpiritPair } from '#common/spirit/records.ts'
import { LoadedView } from '#ui/loaded.tsx'
import { usePage, usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { PullToRefresh } from '#ui/pull-to-refresh.tsx'
import { showAppToast } from '#ui/toast.tsx'
import { CareTiles } from './care-tiles.tsx'
import { FloatingSpecks } from './floating-specks.tsx'
import { GrowthCard } from './growth-card.tsx'
import { Hero } from './hero.tsx'
import { Hints } from './hints.tsx'
import { LevelUp } from './level-up.tsx'
import { SpiritModel } from './spirit-model.ts'
import css from './spirit-page.module.css'
import { t } from './spirit-texts.ts'
import { WaitingCard } from './waiting-card.tsx'

export default observer(function SpiritPage({ peerAccount }: { peerAccount: string }) {
  const { titleId } = usePage()
  const raising = usePageModel(() => new SpiritModel(peerAccount))
  const { pair, celebratedLevel } = raising
  const [hero, setHero] = useState<Element | null>(null)
  const isSeen = useIsSeen(hero)
  const spirit = pair?.spirit?.status === 'GONE' ? undefined : pair?.spirit
  return (
    <Page background="sky" title={!isSeen && (pair && spirit ? <Name pair={pair} spirit={spirit} /> : t.title)}>
      <PullToRefresh onRefresh={() => raising.config.refresh()} />
      <FloatingSpecks />
      <LoadedView of={raising.config}>
        {config =>
          pair ? (
            <div className={css.content}>
              <div ref={setHero}>
                <Hero raising={raising} pair={pair} config={config} titleId={isSeen ? titleId : undefined} />
              </div>
              <Cards raising={raising} pair={pair} config={config} />
            </div>
          ) : (
            <SpiritsTurnedOff />
          )
        }
      </LoadedView>
      {celebratedLevel && <LevelUp level={celebratedLevel} />}
    </Page>
  )
})

/** Shown in the title bar when the virtual pet has scrolled out of view. */
const Name = ({ pair, spirit: { name, level } }: { pair: SpiritPair; spirit: ChatSpirit }) => (
  <span className={css.name}>
    <SpiritFace pair={pair} />
    {name} Lv.{level}
  </span>
)

const Cards = observer(function Cards(props: { raising: SpiritModel; pair: SpiritPair; config: SpiritConfig }) {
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

/** Tells the user that the operator has turned virtual pets off, and leaves the page. */
function SpiritsTurnedOff() {
  const page = usePage()
  useEffect(() => {
    showAppToast(t.closed)
    page.back()
  }, [page])
  return null
}

function useIsSeen(element: Element | null): boolean {
  const [isSeen, setSeen] = useState(true)
  useEffect(() => {
    if (!element) return
    const watcher = new IntersectionObserver(([entry]) => entry && setSeen(entry.isIntersecting), { rootMargin: '-64px 0px 0px' })
    watcher.observe(element)
    return () => watcher.disconnect()
  }, [element])
  return isSeen
}
