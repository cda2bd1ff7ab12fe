import type { ReactNode } from 'react'
import css from './offers.module.css'

interface Offer {
  id: string
  /** Text in a `b` element is large, except for a `small` element within it. */
  content: ReactNode
  /** Label in the corner, such as a discount. */
  tag?: string
}

interface OffersProps {
  /** Label of the group, for screen readers. */
  label: string
  offers: readonly Offer[]
  chosen: string | undefined
  onChoose: (id: string) => void
  columns?: 2 | 3
}

/** Cards with prices, of which the person selects one. */
export function Offers({ label, offers, chosen, onChoose, columns = 3 }: OffersProps) {
  return (
    <div className={css.offers} role="radiogroup" aria-label={label} data-columns={columns}>
      {offers.map(({ id, content, tag }) => (
        // biome-ignore lint/a11y/useSemanticElements: a native radio button cannot hold a card
        <button key={id} type="button" role="radio" aria-checked={id === chosen} onClick={() => onChoose(id)}>
          {content}
          {tag && <em>{tag}</em>}
        </button>
      ))}
    </div>
  )
}
