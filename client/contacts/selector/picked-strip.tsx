import { X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useRef } from 'react'
import css from './picked-strip.module.css'
import type { Picks } from './picks.ts'
import { t } from './selector-texts.ts'

interface PickedStripProps {
  picks: Picks
  nameOf: (id: string) => string
  /** The avatar, 44 px high. */
  children: (id: string) => ReactNode
}

/**
 * The selected people or chats, side by side. A tap deselects one. The strip is visible from the start: if it appeared with
 * the first selection, the rows below would move, and the next tap would hit the wrong one.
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
