import { observer } from 'mobx-react-lite'
import type { ChatActions } from '#client/chat/page/chat-actions.ts'
import { SwipePages } from '#ui/swipe-pages.tsx'
import { morePages } from './more-actions.tsx'
import css from './more-panel.module.css'

export const MorePanel = observer(function MorePanel({ chat }: { chat: ChatActions }) {
  return (
    <SwipePages>
      {morePages.map((actions, page) => (
        <div key={page} className={css.actions}>
          {actions.map(({ id, label, icon, run }) => (
            <button type="button" key={id} onClick={() => void run(chat)}>
              <span>{icon}</span>
              {label()}
            </button>
          ))}
        </div>
      ))}
    </SwipePages>
  )
})
