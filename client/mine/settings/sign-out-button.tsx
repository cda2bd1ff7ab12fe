import { observer } from 'mobx-react-lite'
import { session } from '#im/session.ts'
import { confirm } from '#ui/dialogs.tsx'
import css from './settings.module.css'
import { t } from './settings-texts.ts'

export const SignOutButton = observer(function SignOutButton() {
  const signOut = async () => {
    if (await confirm({ title: t.signOut, text: t.signOutText, ok: t.leave, danger: true })) await session.end('signedOut')
  }
  return (
    <button type="button" className={css.signOut} onClick={() => void signOut()}>
      {t.signOut}
    </button>
  )
})
