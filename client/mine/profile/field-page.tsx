import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { findBannedNameWord } from '#im/people/name-words.ts'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'
import { Button } from '#ui/button.tsx'
import { Field } from '#ui/field.tsx'
import { usePage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Card } from '#ui/rows.tsx'
import { showAppToast } from '#ui/toast.tsx'
import { t } from './profile-texts.ts'
import { saveProfile } from './save-profile.ts'

const fields = {
  name: { label: () => t.nick, maxLength: 10, inputMode: 'text' },
  email: { label: () => t.email, maxLength: 30, inputMode: 'email' },
  sign: { label: () => t.sign, maxLength: 50, inputMode: 'text' },
} as const
export type ProfileField = keyof typeof fields

/** What is written stays until it was taken. */
export default observer(function FieldPage({ field }: { field: ProfileField }) {
  const page = usePage()
  const [text, setText] = useState(() => people.user(session.accountId)?.[field] ?? '')
  const [busy, setBusy] = useState(false)
  const { label, ...input } = fields[field]
  const save = async () => {
    setBusy(true)
    const word = field === 'name' && (await findBannedNameWord(text))
    if (word) showAppToast(t.bannedWord(word))
    else if (await saveProfile({ [field]: text })) page.close()
    setBusy(false)
  }
  return (
    <Page
      title={label()}
      actions={
        <Button look="plain" busy={busy} onTap={() => void save()}>
          {t.save}
        </Button>
      }
    >
      <Card>
        <form
          onSubmit={event => {
            event.preventDefault()
            if (!busy) void save()
          }}
        >
          <Field label={label()} value={text} onChange={setText} placeholder={t.placeholder} counts enterKeyHint="done" autoFocus {...input} />
        </form>
      </Card>
    </Page>
  )
})
