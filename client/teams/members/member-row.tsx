import { observer } from 'mobx-react-lite'
import type { ComponentProps } from 'react'
import type { Picks } from '#client/contacts/selector/picks.ts'
import { MemberRole, type TeamMember } from '#common/im/records.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { PersonRow } from '#im/people/person-row.tsx'
import css from './members.module.css'
import { t } from './members-texts.ts'

interface MemberRowProps extends Pick<ComponentProps<typeof PersonRow>, 'action' | 'picked' | 'onTap'> {
  session: ChatSession
  member: TeamMember
}

/** A member, with their name and role in the team. */
export const MemberRow = observer(function MemberRow({ session, member: { accountId, memberRole }, ...row }: MemberRowProps) {
  const hasRole = memberRole !== MemberRole.normal && !session.isDiscussionGroup
  return <PersonRow {...row} accountId={accountId} name={session.nameOf(accountId)} beside={hasRole && <RoleMark role={memberRole} />} />
})

/** A component of its own, so that a tap renders only this row and not the whole list. */
export const PickMemberRow = observer(function PickMemberRow({ picks, ...row }: Pick<MemberRowProps, 'session' | 'member'> & { picks: Picks }) {
  const { accountId } = row.member
  return <MemberRow {...row} picked={picks.has(accountId)} onTap={() => picks.toggle(accountId)} />
})

function RoleMark({ role }: { role: MemberRole }) {
  const isOwner = role === MemberRole.owner
  return (
    <i className={css.role} data-owner={isOwner || undefined}>
      {isOwner ? t.owner : t.manager}
    </i>
  )
}
