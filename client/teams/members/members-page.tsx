import { observer } from 'mobx-react-lite'
import { openUser } from '#client/contacts/user-page/pages.ts'
import type { ConversationId, TeamMember } from '#common/im/records.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { useChatSession } from '#im/chat-cache/use-chat-session.ts'
import { Button } from '#ui/button.tsx'
import { confirm } from '#ui/dialogs.tsx'
import { Page } from '#ui/page.tsx'
import { MemberList } from './member-list.tsx'
import { MemberRow } from './member-row.tsx'
import { t } from './members-texts.ts'
import { removeMember } from './removing.tsx'

export default observer(function MembersPage({ conversationId }: { conversationId: ConversationId }) {
  const session = useChatSession(conversationId)
  return (
    <Page title={t.members} background="white" fixed>
      <MemberList session={session}>{member => <Member key={member.accountId} session={session} member={member} />}</MemberList>
    </Page>
  )
})

const Member = observer(function Member({ session, member }: { session: ChatSession; member: TeamMember }) {
  const { accountId } = member
  const remove = async () => {
    const isSure = await confirm({ title: t.removeTitle, text: t.removeText, ok: t.remove, cancel: t.cancel, danger: true })
    if (isSure) await removeMember(session, accountId)
  }
  const action = !session.isDiscussionGroup && session.mayRemove(member) && (
    <Button look="row" onTap={() => void remove()}>
      {t.remove}
    </Button>
  )
  return (
    <MemberRow session={session} member={member} action={action} onTap={session.mayOpenUser(accountId) ? () => openUser(accountId) : undefined} />
  )
})
