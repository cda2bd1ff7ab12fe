import { ArrowUpToLine, Bell } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { Conversation, ConversationId } from '#common/im/records.ts'
import { attempt } from '#im/attempt.ts'
import { conversationList } from '#im/conversations/conversation-list.ts'
import { failureText } from '#im/failure-text.ts'
import { im } from '#im/sdk/im.ts'
import type { ImResult } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { useLoaded } from '#ui/loaded.tsx'
import { SwitchRow } from '#ui/rows.tsx'

const t = texts({
  notify: ['开启消息提醒', 'Open message notice'],
  stick: ['聊天置顶', 'Set session top'],
  failed: ['操作没成功', 'That did not work'],
  stickFailed: [(why: string) => `置顶设置失败：${why}`, why => `Could not be set to the top: ${why}`],
  unknown: ['未知错误', 'unknown error'],
})

interface ConversationSwitchesProps {
  conversationId: ConversationId
  notifyDetail?: string
  stickDetail?: string
}

/** The settings that all chats have: notifications, and a place at the top of the list. */
export const ConversationSwitches = observer(function ConversationSwitches({ conversationId, notifyDetail, stickDetail }: ConversationSwitchesProps) {
  // Chats without messages are not in the list, so the service is asked for their settings.
  const asked = useLoaded(() => askFor(conversationId))
  const { mute = false, stickTop = false } = conversationList.rows.get(conversationId) ?? asked.value ?? {}
  const change = async (act: () => Promise<ImResult>, failed: Parameters<typeof attempt>[1]) => {
    if ((await attempt(act, failed)) && !conversationList.rows.has(conversationId)) await asked.refresh()
  }
  return (
    <>
      <SwitchRow
        start={<Bell />}
        title={t.notify}
        detail={notifyDetail}
        on={!mute}
        onChange={on => change(() => conversationList.mute(conversationId, !on), t.failed)}
      />
      <SwitchRow
        start={<ArrowUpToLine />}
        title={t.stick}
        detail={stickDetail}
        on={stickTop}
        onChange={on =>
          change(
            () => conversationList.stick(conversationId, on),
            result => t.stickFailed(failureText(result) || t.unknown),
          )
        }
      />
    </>
  )
})

async function askFor(conversationId: ConversationId): Promise<Conversation | undefined> {
  return (await im.call('getConversation', { conversationId })).data
}
