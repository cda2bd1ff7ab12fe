import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { PickedStrip } from '#client/contacts/selector/picked-strip.tsx'
import { Picks } from '#client/contacts/selector/picks.ts'
import { useChatSession } from '#im/chat-cache/use-chat-session.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { Button } from '#ui/button.tsx'
import { usePage, usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { showAppToast } from '#ui/toast.tsx'
import type { MembersChoice } from './choose-members.ts'
import { MemberList } from './member-list.tsx'
import { PickMemberRow } from './member-row.tsx'
import { t } from './members-texts.ts'

export default observer(function MembersChoicePage({ conversationId, title, done, canBeChosen, most, full }: MembersChoice) {
  const page = usePage<readonly string[]>()
  const session = useChatSession(conversationId)
  const picks = usePageModel(() => new Picks([], { most, full: () => full }))
  // Leaves out selected members who have left the team meanwhile.
  const chosen = picks.ids.filter(id => session.members.has(id))
  useEffect(() => {
    if (chosen.length < picks.ids.length) picks.replace(chosen)
  }, [chosen, picks])
  return (
    <Page
      title={title}
      background="white"
      fixed
      actions={
        <Button look={chosen.length > 0 ? 'plain' : 'quiet'} onTap={() => (chosen.length > 0 ? page.close(chosen) : showAppToast(t.chooseFirst))}>
          {done(chosen.length)}
        </Button>
      }
    >
      <PickedStrip picks={picks} nameOf={id => session.nameOf(id)}>
        {id => <PersonAvatar accountId={id} size={44} />}
      </PickedStrip>
      <MemberList session={session} canBeChosen={canBeChosen}>
        {member => <PickMemberRow key={member.accountId} session={session} member={member} picks={picks} />}
      </MemberList>
    </Page>
  )
})
