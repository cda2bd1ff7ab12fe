import { observer } from 'mobx-react-lite'
import { useLayoutEffect, useRef, useState } from 'react'
import type { ChatActions } from '#client/chat/chat-actions.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { menuEntries } from './menu-entries.tsx'
import css from './message-menu.module.css'

const t = texts({ close: ['关闭', 'Close'] })

const gap = 8

interface MessageMenuProps {
  message: Message
  /** What shows the message. */
  row: Element
  chat: ChatActions
  onClose: () => void
}

/** Opens at the message that was pressed: above it where there is room, else below. */
export const MessageMenu = observer(function MessageMenu({ message, row, chat, onClose }: MessageMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  const [top, setTop] = useState(0)
  useLayoutEffect(() => {
    const place = menu.current?.parentElement?.getBoundingClientRect()
    const height = menu.current?.offsetHeight ?? 0
    if (!place) return
    const pressed = row.getBoundingClientRect()
    const above = pressed.top - place.top - height - gap
    const below = pressed.bottom - place.top + gap
    setTop(above >= gap ? above : Math.min(below, place.height - height - gap))
  }, [row])
  return (
    <div className={css.place}>
      <button type="button" className={css.shade} aria-label={t.close} onClick={onClose} />
      <div ref={menu} className={css.menu} role="menu" data-own={message.isSelf || undefined} style={{ top }}>
        {menuEntries
          .filter(entry => entry.isFor(message, chat))
          .map(({ label, icon, run }) => (
            <button
              key={label()}
              type="button"
              role="menuitem"
              onClick={() => {
                onClose()
                void run(message, chat)
              }}
            >
              {icon}
              {label()}
            </button>
          ))}
      </div>
    </div>
  )
})
