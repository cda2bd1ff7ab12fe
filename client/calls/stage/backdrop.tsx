import { PersonWash } from '#im/people/person-avatar.tsx'
import css from './backdrop.module.css'

/** A dark background with the colours of a person's avatar. */
export function Backdrop({ accountId }: { accountId: string }) {
  return (
    <span className={css.backdrop}>
      <span>
        <PersonWash accountId={accountId} size={110} />
      </span>
    </span>
  )
}
