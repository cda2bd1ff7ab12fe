import { PersonWash } from '#im/people/person-avatar.tsx'
import css from './backdrop.module.css'

/** Dusk in the colour of somebody's avatar; the light is where it stands. */
export function Backdrop({ accountId }: { accountId: string }) {
  return (
    <span className={css.backdrop}>
      <span>
        <PersonWash accountId={accountId} size={110} />
      </span>
    </span>
  )
}
