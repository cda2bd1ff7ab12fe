import { observer } from 'mobx-react-lite'
import { PickedStrip } from '#client/contacts/selector/picked-strip.tsx'
import { Picks } from '#client/contacts/selector/picks.ts'
import { MemberList } from '#client/teams/members/member-list.tsx'
import { PickMemberRow } from '#client/teams/members/member-row.tsx'
import { callLimits } from '#common/calls.ts'
import type { ConversationId } from '#common/im/records.ts'
import { useChatSession } from '#im/chat-cache/use-chat-session.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { session as own } from '#im/session.ts'
import { Button } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { usePage, usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'

const t = texts({
  title: ['选择通话成员', 'Who to call'],
  call: [(count: number) => `呼叫(${count})`, count => `Call(${count})`],
  full: ['群呼人数已达上限', 'Group call is full'],
})

export default observer(function CalleesPage({ conversationId }: { conversationId: ConversationId }) {
  const page = usePage<readonly string[]>()
  const session = useChatSession(conversationId)
  const picks = usePageModel(() => new Picks([], { most: callLimits.people - 1, full: () => t.full }))
  // Who was chosen may have left meanwhile.
  const chosen = picks.ids.filter(id => session.members.has(id))
  return (
    <Page
      title={t.title}
      ground="white"
      fixed
      actions={
        <Button look={chosen.length > 0 ? 'plain' : 'quiet'} disabled={chosen.length === 0} onTap={() => page.close(chosen)}>
          {t.call(chosen.length)}
        </Button>
      }
    >
      <PickedStrip picks={picks} nameOf={id => session.nameOf(id)}>
        {id => <PersonAvatar accountId={id} size={44} />}
      </PickedStrip>
      <MemberList session={session} among={({ accountId }) => accountId !== own.accountId}>
        {member => <PickMemberRow key={member.accountId} session={session} member={member} picks={picks} />}
      </MemberList>
    </Page>
  )
})
