import { formatYuan } from '#common/money.ts'
import css from './price.module.css'

/** A price in yuan, such as "¥49.00". */
export function Price({ cents, size = 'small' }: { cents: number; size?: 'small' | 'large' }) {
  return (
    <b className={css.price} data-size={size}>
      <small>¥</small>
      {formatYuan(cents)}
    </b>
  )
}

/** A price in Pevo, the app's own currency. */
export const PevoPrice = ({ coins }: { coins: number }) => (
  <b className={css.price}>
    {coins}
    <small>Pevo</small>
  </b>
)

/** A small label for a price in Pevo. */
export function PevoTag({ children }: { children: string }) {
  return <span className={css.pevo}>{children}</span>
}
