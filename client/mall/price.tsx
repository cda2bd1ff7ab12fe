import { exactYuan } from '#common/money.ts'
import css from './price.module.css'

/** "¥49.00": the larger, the more it matters. */
export function Price({ cents, size = 'small' }: { cents: number; size?: 'small' | 'large' }) {
  return (
    <b className={css.price} data-size={size}>
      <small>¥</small>
      {exactYuan(cents)}
    </b>
  )
}

/** The same for what was paid with Pevo. */
export const PevoPrice = ({ coins }: { coins: number }) => (
  <b className={css.price}>
    {coins}
    <small>Pevo</small>
  </b>
)

/** What it costs in Pevo. */
export function PevoTag({ children }: { children: string }) {
  return <span className={css.pevo}>{children}</span>
}
