import type { ViewProps } from '#client/chat/kinds/kind.ts'
import { mergedHistoryOf } from '#client/chat/kinds/merged-history.ts'
import { tagsToCharacters } from '#common/emoji.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import css from './merged.module.css'
import { mergedPage } from './pages.ts'

const t = texts({
  title: [(name: string) => `${name}的消息`, name => `${name} History Message`],
  kind: ['聊天记录', 'Chat History'],
})

const mostLines = 6

/** The first lines of several messages that were forwarded as one. A tap opens all of them. */
export function MergedHistoryView({ message }: ViewProps) {
  const history = mergedHistoryOf(message)
  if (!history) return null
  const { sessionName, abstracts, url, md5 } = history
  return (
    <button type="button" className={css.card} onClick={() => void openPage(mergedPage, { url, md5 })}>
      <strong>{t.title(sessionName)}</strong>
      {abstracts.slice(0, mostLines).map(({ senderNick, content }, index) => (
        <span key={index}>
          {senderNick}：{tagsToCharacters(content)}
        </span>
      ))}
      <small>{t.kind}</small>
    </button>
  )
}
