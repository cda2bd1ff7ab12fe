import { observer } from 'mobx-react-lite'
import { Picks } from '#client/contacts/selector/picks.ts'
import { type ConversationId, MemberRole } from '#common/im/records.ts'
import { mostManagers } from '#common/im/teams.ts'
import { useChatSession } from '#im/chat-cache/use-chat-session.ts'
import { people } from '#im/people/people.ts'
import { session as own } from '#im/session.ts'
import { Button } from '#ui/button.tsx'
import { usePage, usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { showAppToast } from '#ui/toast.tsx'
import { MemberList } from './member-list.tsx'
import { PickMemberRow } from './member-row.tsx'
import { t } from './members-texts.ts'

/** Closes with those who shall manage the team, too. */
export default observer(function NewManagersPage({ conversationId }: { conversationId: ConversationId }) {
  const page = usePage<readonly string[]>()
  const session = useChatSession(conversationId)
  const picks = usePageModel(() => {
    const { vip } = people.badgesOf(own.accountId)
    const most = (vip ? mostManagers.vip : mostManagers.others) - session.managers.length
    return new Picks([], { most, full: () => (vip ? t.tooManyManagers(mostManagers.vip) : t.oneManager) })
  })
  // Who was chosen may have left meanwhile.
  const chosen = picks.ids.filter(id => session.members.has(id))
  return (
    <Page
      title={t.choose}
      ground="white"
      fixed
      actions={
        <Button look={chosen.length > 0 ? 'plain' : 'quiet'} onTap={() => (chosen.length > 0 ? page.close(chosen) : showAppToast(t.chooseFirst))}>
          {t.confirm(chosen.length)}
        </Button>
      }
    >
      <MemberList session={session} among={({ memberRole }) => memberRole === MemberRole.normal}>
        {member => <PickMemberRow key={member.accountId} session={session} member={member} picks={picks} />}
      </MemberList>
    </Page>
  )
})
