import { observer } from 'mobx-react-lite'
import { useLayoutEffect, useRef } from 'react'
import type { ChatActions } from '#client/chat/chat-actions.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { menuEntries } from './menu-entries.tsx'
import css from './message-menu.module.css'

const t = texts({
  close: ['关闭', 'Close'],
  menu: ['消息操作', 'For this message'],
})

const gap = 8

interface MessageMenuProps {
  message: Message
  /** The element that shows the message. */
  row: Element
  chat: ChatActions
  onClose: () => void
}

/** Covers the chat, and dims everything except the pressed message. */
export const MessageMenu = observer(function MessageMenu({ message, row, chat, onClose }: MessageMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  const highlight = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    let frame = 0
    // Keeps the menu beside its message, which may move when new ones arrive.
    const follow = () => {
      if (!row.isConnected) return onClose()
      if (menu.current && highlight.current) placeMenu(menu.current, highlight.current, row)
      frame = requestAnimationFrame(follow)
    }
    follow()
    return () => cancelAnimationFrame(frame)
  }, [row, onClose])
  useLayoutEffect(() => {
    const [{ activeElement: before }, { current: entries }] = [document, menu]
    // Leaves the focus in a text field. Otherwise, the phone would close its keyboard.
    if (!(before instanceof HTMLElement) || before.matches('input, textarea')) return
    entries?.focus({ preventScroll: true })
    return () => {
      if (entries?.contains(document.activeElement)) before.focus({ preventScroll: true })
    }
  }, [])
  return (
    <div className={css.place}>
      <div ref={highlight} className={css.bright} />
      <button type="button" className={css.around} aria-label={t.close} onClick={onClose} />
      <div ref={menu} className={css.menu} role="menu" aria-label={t.menu} tabIndex={-1} data-own={message.isSelf || undefined}>
        {menuEntries
          .filter(entry => entry.isFor(message, chat))
          .map(({ label, icon, run }) => (
            <button
              key={label()}
              type="button"
              role="menuitem"
              onClick={() => {
                // Runs the action first: closing the menu adds waiting messages to the list, unless a selection has started.
                void run(message, chat)
                onClose()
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

/** Puts the menu below the message, above it if there is no room, or on top of a message that fills the screen. */
function placeMenu(menu: HTMLElement, highlight: HTMLElement, row: Element): void {
  const page = highlight.offsetParent?.getBoundingClientRect()
  const list = row.closest('main')?.getBoundingClientRect()
  if (!page || !list) return
  const pressed = row.getBoundingClientRect()
  const top = Math.max(pressed.top, list.top) - page.top
  const bottom = Math.min(pressed.bottom, list.bottom) - page.top
  Object.assign(highlight.style, { top: `${top}px`, left: `${pressed.left - page.left}px`, width: `${pressed.width}px`, height: `${bottom - top}px` })
  const lowest = page.height - menu.offsetHeight - gap
  const above = top - menu.offsetHeight - gap
  menu.style.top = `${bottom + gap > lowest && above >= gap ? above : Math.max(gap, Math.min(bottom + gap, lowest))}px`
}
