import { type PointerEvent, useState } from 'react'
import css from './index-bar.module.css'

/** Letters at the edge of a list. Touching one, or sliding along them, scrolls to its section. */
export function IndexBar({ tags, onPick }: { tags: readonly string[]; onPick: (index: number) => void }) {
  const [picked, setPicked] = useState<number>()
  const pick = (event: PointerEvent<HTMLElement>) => {
    const { top, height } = event.currentTarget.getBoundingClientRect()
    const index = Math.min(tags.length - 1, Math.max(0, Math.floor(((event.clientY - top) / height) * tags.length)))
    if (index === picked) return
    setPicked(index)
    onPick(index)
  }
  return (
    <nav
      className={css.bar}
      aria-hidden="true"
      onPointerDown={event => {
        event.currentTarget.setPointerCapture(event.pointerId)
        pick(event)
      }}
      onPointerMove={event => picked !== undefined && pick(event)}
      onPointerUp={() => setPicked(undefined)}
      onPointerCancel={() => setPicked(undefined)}
    >
      {tags.map((tag, index) => (
        <span key={tag} className={css.letter} data-picked={index === picked || undefined}>
          {tag}
          {index === picked && <b className={css.hint}>{tag}</b>}
        </span>
      ))}
    </nav>
  )
}
