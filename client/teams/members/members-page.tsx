import { observer } from 'mobx-react-lite'
import { openUser } from '#client/contacts/user-page/pages.ts'
import type { ConversationId } from '#common/im/records.ts'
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
  const ask = async (accountId: string) => {
    const isSure = await confirm({ title: t.removeTitle, text: t.removeText, ok: t.remove, cancel: t.cancel, danger: true })
    if (isSure) await removeMember(session, accountId)
  }
  return (
    <Page title={t.members} ground="white" fixed>
      <MemberList session={session}>
        {member => (
          <MemberRow
            key={member.accountId}
            session={session}
            member={member}
            onTap={session.mayMeet(member.accountId) ? () => openUser(member.accountId) : undefined}
            action={
              session.mayRemove(member) && (
                <Button look="row" onTap={() => void ask(member.accountId)}>
                  {t.remove}
                </Button>
              )
            }
          />
        )}
      </MemberList>
    </Page>
  )
})
