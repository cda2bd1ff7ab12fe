import { useEffect } from 'react'
import type { ConversationId } from '#common/im/records.ts'
import { im } from '#im/sdk/im.ts'
import { tell } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { closeToFirstPage } from '#ui/navigation.tsx'
import { teamLossIn } from './team-loss.ts'

const t = texts({
  title: ['提醒', 'Tip'],
  dismissed: ['该群聊已被解散', 'This group is disbanded'],
  removed: ['您已被移除群聊', 'You have been kicked'],
  ok: ['确认', 'OK'],
})

/** Says so when the team of an open chat is lost through somebody else, and leaves the chat. */
export function useTeamLoss(conversationId: ConversationId): void {
  useEffect(() => {
    const end = im.on('onReceiveMessages', ({ messages }) => {
      const loss = messages[0]?.conversationId === conversationId ? teamLossIn(messages, im.account) : undefined
      if (!loss) return
      end()
      void tell({ title: t.title, text: t[loss], ok: t.ok }).then(closeToFirstPage)
    })
    return end
  }, [conversationId])
}
