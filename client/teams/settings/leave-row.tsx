import { observer } from 'mobx-react-lite'
import { attempt } from '#im/attempt.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { im } from '#im/sdk/im.ts'
import { confirm } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { usePage } from '#ui/navigation.tsx'
import { ActionRow } from '#ui/rows.tsx'

const t = texts({
  leave: ['退出群聊', 'Exit Team chat'],
  leaveQuestion: ['是否退出群聊？', 'Do you want to leave the Team chat?'],
  leaveGroup: ['退出讨论组', 'Exit Team Group chat'],
  leaveGroupQuestion: ['是否退出讨论组？', 'Do you want to leave the Team Group chat?'],
  dismiss: ['解散群聊', 'Disband the Team chat'],
  dismissQuestion: ['是否解散群聊？', 'Disband the Team chat?'],
  ok: ['确认', 'confirm'],
  cancel: ['取消', 'cancel'],
  leaveFailed: ['退出群聊失败', 'Could not leave the group'],
  dismissFailed: ['解散群聊失败', 'Could not disband the group'],
})

/** Leaves the team. Its owner can only disband it, but a discussion group goes on with another owner. */
export const LeaveRow = observer(function LeaveRow({ session }: { session: ChatSession }) {
  const page = usePage<boolean>()
  const { target, isOwner, isDiscussionGroup } = session
  const action = isDiscussionGroup ? 'leaveGroup' : isOwner ? 'dismiss' : 'leave'
  const leave = async () => {
    if (!(await confirm({ title: t[action], text: t[`${action}Question`], ok: t.ok, cancel: t.cancel, danger: true }))) return
    const isGone =
      action === 'dismiss'
        ? await attempt(() => im.call('dismissTeam', { teamId: target }), t.dismissFailed)
        : await attempt(() => im.call('leaveTeam', { teamId: target }), t.leaveFailed)
    if (isGone) page.close(true)
  }
  return (
    <ActionRow danger onTap={() => void leave()}>
      {t[action]}
    </ActionRow>
  )
})
