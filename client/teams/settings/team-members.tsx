import { ChevronRight, Minus, Plus } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { VList } from 'virtua'
import { openUser } from '#client/contacts/user-page/pages.ts'
import { inviteFriends } from '#client/teams/members/inviting.ts'
import { membersPage } from '#client/teams/members/pages.ts'
import { chooseAndRemoveMember } from '#client/teams/members/removing.tsx'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import css from './team-settings.module.css'

const t = texts({
  members: [(count: number) => `群成员(${count})`, count => `Team member(${count})`],
  invite: ['邀请', 'Invite'],
  remove: ['移除', 'Remove'],
})

/** A row with the members' avatars. More members are loaded when the person scrolls. */
export const TeamMembers = observer(function TeamMembers({ session }: { session: ChatSession }) {
  const { conversationId, sortedMembers, team } = session
  return (
    <div className={css.members}>
      <button type="button" className={css.count} onClick={() => void openPage(membersPage, { conversationId })}>
        {t.members(team?.memberCount ?? sortedMembers.length)}
        <ChevronRight />
      </button>
      <div className={css.faces}>
        <VList horizontal itemSize={52} onScrollEnd={() => void session.fetchMembers()}>
          {session.may('invite') && (
            <button type="button" className={css.tile} aria-label={t.invite} onClick={() => void inviteFriends(session)}>
              <Plus />
            </button>
          )}
          {session.may('invite') && (
            <button type="button" className={css.tile} aria-label={t.remove} onClick={() => void chooseAndRemoveMember(session)}>
              <Minus />
            </button>
          )}
          {sortedMembers.map(({ accountId }) => (
            <MemberAvatar key={accountId} session={session} accountId={accountId} />
          ))}
        </VList>
      </div>
    </div>
  )
})

/** A component of its own, so that only the data of members in view is loaded. */
const MemberAvatar = observer(function MemberAvatar({ session, accountId }: { session: ChatSession; accountId: string }) {
  return (
    <button type="button" aria-label={session.nameOf(accountId)} disabled={!session.mayOpenUser(accountId)} onClick={() => openUser(accountId)}>
      <PersonAvatar accountId={accountId} size={44} />
    </button>
  )
})
