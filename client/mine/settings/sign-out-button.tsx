import { observer } from 'mobx-react-lite'
import { session } from '#im/session.ts'
import { confirm } from '#ui/dialogs.tsx'
import { ActionRow, RowGroup } from '#ui/rows.tsx'
import { t } from './settings-texts.ts'

export const SignOutButton = observer(function SignOutButton() {
  const signOut = async () => {
    if (await confirm({ title: t.signOut, text: t.signOutText, ok: t.leave, danger: true })) await session.end('signedOut')
  }
  return (
    <RowGroup>
      <ActionRow danger onTap={() => void signOut()}>
        {t.signOut}
      </ActionRow>
    </RowGroup>
  )
})
