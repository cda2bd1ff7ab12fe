import { observer } from 'mobx-react-lite'
import { SwipePages } from '#ui/swipe-pages.tsx'
import { morePages } from './more-actions.tsx'
import css from './more-panel.module.css'
import type { PanelProps } from './panels.tsx'

export default observer(function MorePanel({ chat, onDone }: PanelProps) {
  return (
    <SwipePages>
      {morePages(chat.session).map((actions, page) => (
        <div key={page} className={css.actions}>
          {actions.map(({ id, label, icon, run }) => (
            <button type="button" key={id} onClick={() => void run(chat).then(isDone => isDone && onDone())}>
              <span>{icon}</span>
              {label()}
            </button>
          ))}
        </div>
      ))}
    </SwipePages>
  )
})
