import { observer } from 'mobx-react-lite'
import type { ComponentProps } from 'react'
import { MemberRole, type TeamMember } from '#common/im/records.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { PersonRow } from '#im/people/person-row.tsx'
import css from './members.module.css'
import { t } from './members-texts.ts'

interface MemberRowProps extends Pick<ComponentProps<typeof PersonRow>, 'action' | 'picked' | 'onTap'> {
  session: ChatSession
  member: TeamMember
}

/** Somebody as their team knows them. */
export const MemberRow = observer(function MemberRow({ session, member: { accountId, memberRole }, ...row }: MemberRowProps) {
  const hasRole = memberRole !== MemberRole.normal && !session.isDiscussionGroup
  return <PersonRow {...row} accountId={accountId} name={session.nameOf(accountId)} beside={hasRole && <RoleMark role={memberRole} />} />
})

function RoleMark({ role }: { role: MemberRole }) {
  const isOwner = role === MemberRole.owner
  return (
    <i className={css.role} data-owner={isOwner || undefined}>
      {isOwner ? t.owner : t.manager}
    </i>
  )
}
