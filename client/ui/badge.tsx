import { observer } from 'mobx-react-lite'
import css from './badge.module.css'
import { texts } from './language.ts'

const t = texts({ unread: [(count: string) => `${count} 条未读`, count => `${count} unread`] })

/** A red number. Shows "99+" from 100, and nothing at 0. */
export const Badge = observer(function Badge({ count }: { count: number }) {
  if (count <= 0) return null
  const text = count < 100 ? String(count) : '99+'
  return (
    <span className={css.badge} role="img" aria-label={t.unread(text)}>
      {text}
    </span>
  )
})
