import { observer } from 'mobx-react-lite'
import { VList } from 'virtua'
import { openUser } from '#client/contacts/user-page/pages.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { session as own } from '#im/session.ts'
import { texts } from '#ui/language.ts'
import css from './team-settings.module.css'

const t = texts({ members: [(count: number) => `群成员(${count})`, count => `Team members (${count})`] })

/** The faces of the team, the first ones in view; more come while somebody looks further. */
export const TeamMembers = observer(function TeamMembers({ session }: { session: ChatSession }) {
  const { sortedMembers, team, mayMeetMembers } = session
  return (
    <div className={css.members}>
      <h3>{t.members(team?.memberCount ?? sortedMembers.length)}</h3>
      <div className={css.faces}>
        <VList horizontal itemSize={52} onScrollEnd={() => void session.fetchMembers()}>
          {sortedMembers.map(({ accountId }) => (
            <button
              key={accountId}
              type="button"
              aria-label={session.nameOf(accountId)}
              disabled={!mayMeetMembers && accountId !== own.accountId}
              onClick={() => openUser(accountId)}
            >
              <PersonAvatar accountId={accountId} size={44} />
            </button>
          ))}
        </VList>
      </div>
    </div>
  )
})
