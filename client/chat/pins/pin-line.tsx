import { Pin } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { TEAM } from '#common/im/records.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import type { Message } from '#im/sdk/types.ts'
import { session as own } from '#im/session.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { pinsPage } from './pages.ts'
import css from './pins.module.css'

const t = texts({
  by: ['', 'Pined by '],
  me: ['你', 'you'],
  seenByBoth: ['标记了这条信息，对话内容双方均可见', '，visible to both of you'],
  seenByAll: ['标记了这条信息，所有群成员均可见', '，visible to everyone'],
})

/** Says below a pinned message who has pinned it. A tap opens all pinned messages. */
export const PinLine = observer(function PinLine({ message, session }: { message: Message; session: ChatSession }) {
  const pin = session.pinned.of(message)
  if (!pin) return null
  const { conversationId, conversationType } = message
  return (
    <button type="button" className={css.line} onClick={() => void openPage(pinsPage, { conversationId })}>
      <Pin />
      {t.by && <span>{t.by}</span>}
      <span className={css.pinner}>{pin.operatorId === own.accountId ? t.me : session.nameOf(pin.operatorId)}</span>
      <span>{conversationType === TEAM ? t.seenByAll : t.seenByBoth}</span>
    </button>
  )
})
