import { CircleX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { attempt } from '#im/attempt.ts'
import { people } from '#im/people/people.ts'
import { useAskBeforeLeaving } from '#ui/ask-before-leaving.ts'
import { Button } from '#ui/button.tsx'
import { Field } from '#ui/field.tsx'
import { usePage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import css from './remark-page.module.css'
import { t } from './user-texts.ts'

const longest = 10

/** Edits the alias of a friend, which only this person sees. If it is empty, the friend's nickname is shown. */
export default observer(function RemarkPage({ accountId }: { accountId: string }) {
  const page = usePage()
  const [alias, setAlias] = useState(people.aliasOf(accountId))
  const [save, isSaving] = useAskBeforeLeaving(alias.trim() !== people.aliasOf(accountId), async () => {
    if (await attempt(() => people.setAlias(accountId, alias.trim()), t.notDone)) page.close()
  })
  return (
    <Page
      title={t.setRemark}
      background="white"
      actions={
        <Button look="plain" busy={isSaving} onTap={save}>
          {t.save}
        </Button>
      }
    >
      <form
        className={css.form}
        onSubmit={event => {
          event.preventDefault()
          void save()
        }}
      >
        <Field
          label={t.remark}
          value={alias}
          onChange={setAlias}
          placeholder={t.remarkPlaceholder}
          maxLength={longest}
          counts
          enterKeyHint="done"
          autoFocus
          end={
            alias && (
              <button type="button" className={css.clear} aria-label={t.clear} onClick={() => setAlias('')}>
                <CircleX />
              </button>
            )
          }
        />
      </form>
    </Page>
  )
})
