import { observer } from 'mobx-react-lite'
import { attempt } from '#im/attempt.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { im } from '#im/sdk/im.ts'
import { Button } from '#ui/button.tsx'
import { openOverlay, usePage } from '#ui/navigation.tsx'
import { SheetFrame } from '#ui/sheet-frame.tsx'
import { showAppToast } from '#ui/toast.tsx'
import { MemberList } from './member-list.tsx'
import { MemberRow } from './member-row.tsx'
import { t } from './members-texts.ts'

export function removeMember({ target }: ChatSession, accountId: string): Promise<boolean> {
  return attempt(() => im.call('kickMember', { teamId: target, accountIds: [accountId] }), t.removeFailed)
}

/** Lets the person remove a member. Who can be removed depends on the person's role. */
export async function chooseAndRemoveMember(session: ChatSession): Promise<void> {
  await session.fetchAllMembers()
  if (!session.sortedMembers.some(member => session.mayRemove(member))) return showAppToast(t.nobodyToRemove)
  const accountId = await openOverlay<string>('sheet', <RemovalSheet session={session} />)
  if (accountId && (await removeMember(session, accountId))) showAppToast(t.removed)
}

const RemovalSheet = observer(function RemovalSheet({ session }: { session: ChatSession }) {
  const sheet = usePage<string>()
  return (
    <SheetFrame title={t.removeMembers} fixed>
      <MemberList session={session} canBeChosen={member => session.mayRemove(member)}>
        {member => (
          <MemberRow
            key={member.accountId}
            session={session}
            member={member}
            action={
              <Button look="row" danger onTap={() => sheet.close(member.accountId)}>
                {t.remove}
              </Button>
            }
          />
        )}
      </MemberList>
    </SheetFrame>
  )
})
