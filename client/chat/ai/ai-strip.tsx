import { observer } from 'mobx-react-lite'
import { aiUsers } from '#im/people/ai-users.ts'
import { people } from '#im/people/people.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { openPage } from '#ui/navigation.tsx'
import css from './ai-strip.module.css'
import { aiTalksPage } from './pages.ts'

/** The pinned AI users, above the conversations. */
export const AiStrip = observer(function AiStrip() {
  if (aiUsers.pinned.length === 0) return null
  return (
    <div className={css.strip}>
      {aiUsers.pinned.map(({ accountId }) => (
        <button type="button" key={accountId} onClick={() => void openPage(aiTalksPage, { accountId })}>
          <PersonAvatar accountId={accountId} size={42} />
          <span>{people.nameOf(accountId)}</span>
        </button>
      ))}
    </div>
  )
})
