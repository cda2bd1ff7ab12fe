import { X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import type { Advert } from '#common/adverts.ts'
import { openLink } from '#platform/links.ts'
import { texts } from '#ui/language.ts'
import { usePage } from '#ui/navigation.tsx'
import { Phrases } from '#ui/phrases.tsx'
import css from './advert-player.module.css'
import { scenes } from './scenes/scenes.tsx'

const t = texts({
  advert: ['广告', 'Ad'],
  skip: [(seconds: number) => `跳过 ${seconds}`, seconds => `Skip ${seconds}`],
  left: [(seconds: number) => `${seconds} 秒后得奖励`, seconds => `Reward in ${seconds} s`],
  close: ['关闭', 'Close'],
  more: ['查看详情', 'Find out more'],
})

interface AdvertPlayerProps {
  /** Shown one after another. */
  adverts: readonly Advert[]
  seconds: number
  /** Called at the end of adverts that earn a reward. Other adverts close by themselves. */
  onWatched?: () => void
}

/** Shows adverts on the whole screen. */
export const AdvertPlayer = observer(function AdvertPlayer({ adverts, seconds, onWatched }: AdvertPlayerProps) {
  const page = usePage()
  const seen = useVisibleSeconds(seconds)
  const isOver = seen === seconds
  useEffect(() => {
    if (isOver) (onWatched ?? page.close)()
  }, [isOver, onWatched, page])
  const each = seconds / adverts.length
  const current = Math.min(Math.floor(seen / each), adverts.length - 1)
  const left = seconds - seen
  return (
    <div className={css.stage} data-asked={onWatched && true}>
      {/* The previous advert stays beneath until the next one has faded in. */}
      {adverts.slice(Math.max(0, current - 1), current + 1).map(advert => (
        <AdvertView key={advert.id} advert={advert} canLeave={!onWatched || isOver} />
      ))}
      <header>
        {adverts.length > 1 && (
          <div className={css.steps}>
            {adverts.map(({ id }, place) => (
              <i key={id} style={{ '--part': Math.max(0, Math.min(1, seen / each - place)) } as React.CSSProperties} />
            ))}
          </div>
        )}
        <small id={page.titleId}>{t.advert}</small>
        <button type="button" onClick={() => page.close()}>
          {onWatched ? (isOver ? t.close : t.left(left)) : t.skip(left)}
          {onWatched && <X />}
        </button>
      </header>
    </div>
  )
})

/** Counts the seconds in which the adverts were visible. It pauses while another app is in front. */
function useVisibleSeconds(atMost: number): number {
  const [seen, see] = useState(0)
  useEffect(() => {
    const clock = setInterval(() => document.visibilityState === 'visible' && see(seen => Math.min(seen + 1, atMost)), 1000)
    return () => clearInterval(clock)
  }, [atMost])
  return seen
}

const AdvertView = observer(function AdvertView({ advert, canLeave }: { advert: Advert; canLeave: boolean }) {
  const page = usePage()
  const { title, imageUrl, linkUrl } = advert
  const scene = advert.scene && scenes[advert.scene]
  const open = scene ? scene.open : linkUrl ? () => void openLink(linkUrl) : undefined
  return (
    <section className={css.advert} data-scene={advert.scene}>
      {scene?.background}
      {imageUrl && <img src={imageUrl} alt="" />}
      <div className={css.picture}>
        <div>{scene?.picture}</div>
      </div>
      <footer>
        <small>{scene?.featureName()}</small>
        <h2>
          <Phrases text={title} />
        </h2>
        {open && (
          <button
            type="button"
            disabled={!canLeave}
            onClick={() => {
              page.close()
              open()
            }}
          >
            {scene?.buttonText() ?? t.more}
          </button>
        )}
      </footer>
    </section>
  )
})
