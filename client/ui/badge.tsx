import css from './badge.module.css'

/** A red count; "99+" from 100 on, nothing at 0. */
export function Badge({ count }: { count: number }) {
  if (count <= 0) return null
  return <span className={css.badge}>{count < 100 ? count : '99+'}</span>
}
