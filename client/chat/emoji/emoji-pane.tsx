import { Delete } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ChatActions } from '#client/chat/chat-actions.ts'
import { emojiTable } from '#common/emoji.ts'
import { texts } from '#ui/language.ts'
import { SwipePages } from '#ui/swipe-pages.tsx'
import css from './emoji-pane.module.css'

const t = texts({ remove: ['删除', 'Delete'] })

/** Emoji on a page: three rows of seven, with the delete key in the last place. */
const onePage = 20
const pages = Array.from({ length: Math.ceil(emojiTable.length / onePage) }, (_, page) => emojiTable.slice(page * onePage, (page + 1) * onePage))

export const EmojiPane = observer(function EmojiPane({ chat: { input } }: { chat: ChatActions }) {
  return (
    <SwipePages>
      {pages.map((emoji, page) => (
        <div key={page} className={css.grid}>
          {emoji.map(({ tag, character }) => (
            <button type="button" key={tag} aria-label={tag} onClick={() => input.insert(character)}>
              {character}
            </button>
          ))}
          <button type="button" className={css.remove} aria-label={t.remove} onClick={() => input.deleteBack()}>
            <Delete />
          </button>
        </div>
      ))}
    </SwipePages>
  )
})
