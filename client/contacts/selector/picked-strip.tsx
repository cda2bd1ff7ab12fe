import { X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useRef } from 'react'
import css from './picked-strip.module.css'
import type { Picks } from './picks.ts'
import { t } from './selector-texts.ts'

interface PickedStripProps {
  picks: Picks
  nameOf: (id: string) => string
  /** The avatar, 44 high. */
  children: (id: string) => ReactNode
}

/**
 * Everything that is chosen, side by side; a tap takes it out again. It has its place from the start: if it came with the
 * first tap, the rows below would move, and the second tap hit somebody else.
 */
export const PickedStrip = observer(function PickedStrip({ picks, nameOf, children }: PickedStripProps) {
  const strip = useRef<HTMLDivElement>(null)
  const count = useRef(0)
  const { ids } = picks
  useEffect(() => {
    if (ids.length > count.current) strip.current?.scrollTo({ left: strip.current.scrollWidth, behavior: 'smooth' })
    count.current = ids.length
  }, [ids])
  return (
    <section className={css.picked}>
      <header>
        {t.picked}
        <button type="button" disabled={ids.length === 0} onClick={() => picks.replace([])}>
          {t.clear}
        </button>
      </header>
      <div ref={strip} className={css.strip}>
        {ids.map(id => (
          <button type="button" key={id} aria-label={t.remove(nameOf(id))} onClick={() => picks.toggle(id)}>
            {children(id)}
            <i>
              <X />
            </i>
          </button>
        ))}
      </div>
    </section>
  )
})
