import { observer } from 'mobx-react-lite'
import { Fragment } from 'react'
import { lineOf } from '#client/chat/kinds/kinds.ts'
import { openChatAt } from '#client/chat/page/pages.ts'
import { authorOf } from '#common/ai.ts'
import { tagsToCharacters } from '#common/emoji.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { PersonRow } from '#im/people/person-row.tsx'
import type { Message } from '#im/sdk/types.ts'
import css from './history.module.css'
import { formatMessageTime } from './times.ts'

const charactersBefore = 10
const mostCharacters = 100

/** A message that a search has found. A tap opens it in its chat. */
export const FoundRow = observer(function FoundRow({ message, keyword, session }: { message: Message; keyword: string; session: ChatSession }) {
  const { createTime } = message
  const author = authorOf(message)
  // For a message with a title, `lineOf` returns only the title. The search term may be in the text below.
  const texts = [lineOf(message), tagsToCharacters(message.text)]
  const found = texts.find(text => positionsOf(keyword, text).length > 0) ?? lineOf(message)
  return (
    <PersonRow
      accountId={author}
      name={session.nameOf(author)}
      beside={<time className={css.time}>{formatMessageTime(createTime)}</time>}
      detail={<Passage text={found} keyword={keyword} />}
      onTap={() => openChatAt(session, message)}
    />
  )
})

function Passage({ text, keyword }: { text: string; keyword: string }) {
  const [first = 0] = positionsOf(keyword, text)
  const start = first > charactersBefore ? first - charactersBefore : 0
  const shown = text.slice(start, start + mostCharacters)
  let end = 0
  return (
    <>
      {start > 0 && '…'}
      {positionsOf(keyword, shown).map(place => {
        const between = shown.slice(end, place)
        end = place + keyword.length
        return (
          <Fragment key={place}>
            {between}
            <em className={css.keyword}>{shown.slice(place, end)}</em>
          </Fragment>
        )
      })}
      {shown.slice(end)}
    </>
  )
}

/** Positions of the search term in a text, ignoring case. */
function positionsOf(keyword: string, text: string): number[] {
  const [word, lower] = [keyword.toLowerCase(), text.toLowerCase()]
  const places: number[] = []
  for (let at = lower.indexOf(word); word && at >= 0; at = lower.indexOf(word, at + word.length)) places.push(at)
  return places
}
