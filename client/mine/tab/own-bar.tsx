import { observer } from 'mobx-react-lite'
import { people } from '#im/people/people.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { session } from '#im/session.ts'
import css from './own-bar.module.css'
import { OwnQrButton } from './own-qr-button.tsx'

/** The person's avatar and name, shown while their card is scrolled out of view. */
export const OwnBar = observer(function OwnBar() {
  const { accountId } = session
  return (
    <div className={css.place}>
      <div className={css.bar}>
        <PersonAvatar accountId={accountId} size={36} />
        <b>{people.nameOf(accountId)}</b>
        <OwnQrButton />
      </div>
    </div>
  )
})
