import type { ReactNode } from 'react'
import css from './offers.module.css'

interface Offer {
  id: string
  /** The large line, and what stands around it. */
  content: ReactNode
  /** In its corner: what one saves. */
  tag?: string
}

interface OffersProps {
  /** What is chosen here. */
  label: string
  offers: readonly Offer[]
  chosen: string | undefined
  onChoose: (id: string) => void
  columns?: 2 | 3
}

/** Prices side by side, of which one is taken. What stands in `b` is large, but for a `small` there. */
export function Offers({ label, offers, chosen, onChoose, columns = 3 }: OffersProps) {
  return (
    <div className={css.offers} role="radiogroup" aria-label={label} data-columns={columns}>
      {offers.map(({ id, content, tag }) => (
        // biome-ignore lint/a11y/useSemanticElements: a native one cannot hold a card
        <button key={id} type="button" role="radio" aria-checked={id === chosen} onClick={() => onChoose(id)}>
          {content}
          {tag && <em>{tag}</em>}
        </button>
      ))}
    </div>
  )
}
