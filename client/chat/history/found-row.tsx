import { observer } from 'mobx-react-lite'
import { lineOf } from '#client/chat/kinds/kinds.ts'
import { speakerOf } from '#client/chat/messages/speaker.ts'
import { openChatAt } from '#client/chat/page/pages.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { PersonRow } from '#im/people/person-row.tsx'
import type { Message } from '#im/sdk/types.ts'
import css from './history.module.css'
import { formatMessageTime } from './times.ts'

/** So much is read before the word that was looked for. */
const before = 10

/** A tap leads to it. */
export const FoundRow = observer(function FoundRow({ message, keyword, session }: { message: Message; keyword: string; session: ChatSession }) {
  const { createTime } = message
  const speaker = speakerOf(message)
  return (
    <PersonRow
      accountId={speaker}
      name={session.nameOf(speaker)}
      detail={<Passage text={lineOf(message)} keyword={keyword} />}
      end={<time className={css.time}>{formatMessageTime(createTime)}</time>}
      onTap={() => openChatAt(session, message)}
    />
  )
})

function Passage({ text, keyword }: { text: string; keyword: string }) {
  const place = keyword ? text.toLowerCase().indexOf(keyword.toLowerCase()) : -1
  if (place < 0) return text
  const start = place > before ? place - before : 0
  return (
    <>
      {start > 0 && '…'}
      {text.slice(start, place)}
      <em className={css.keyword}>{text.slice(place, place + keyword.length)}</em>
      {text.slice(place + keyword.length)}
    </>
  )
}
