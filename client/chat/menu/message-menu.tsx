import { Copy, ListChecks, Reply, Trash2, Undo2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useLayoutEffect, useRef, useState } from 'react'
import type { ChatModel } from '#client/chat/page/chat-model.ts'
import { t } from '#client/chat/page/chat-texts.ts'
import type { Message } from '#im/sdk/types.ts'
import { copyText } from '#platform/clipboard.ts'
import { confirm } from '#ui/dialogs.tsx'
import { showAppToast } from '#ui/toast.tsx'
import { buildMessageMenuItems, copyableText, type MenuItem } from './menu-items.ts'
import css from './message-menu.module.css'

const looks = {
  copyMessage: { icon: <Copy />, label: () => t.copy },
  replyMessage: { icon: <Reply />, label: () => t.reply },
  deleteMessage: { icon: <Trash2 />, label: () => t.remove },
  multiSelect: { icon: <ListChecks />, label: () => t.select },
  revokeMessage: { icon: <Undo2 />, label: () => t.revoke },
} satisfies Record<MenuItem, unknown>

const actions: Record<MenuItem, (message: Message, chat: ChatModel) => unknown> = {
  copyMessage: async message => (await copyText(copyableText(message))) && showAppToast(t.copied),
  replyMessage: (message, chat) => chat.answer(message),
  deleteMessage: async (message, chat) => (await confirm({ text: t.removeThis, ok: t.remove, danger: true })) && chat.remove([message]),
  multiSelect: (message, chat) => chat.selection.start(message),
  revokeMessage: async (message, chat) => (await confirm({ text: t.revokeThis, ok: t.revoke })) && chat.revoke(message),
}

const gap = 8

/** Opens at the message that was pressed: above it where there is room, else below. */
export const MessageMenu = observer(function MessageMenu({ chat, message }: { chat: ChatModel; message: Message }) {
  const menu = useRef<HTMLDivElement>(null)
  const [top, setTop] = useState(0)
  useLayoutEffect(() => {
    const row = document.querySelector(`[data-message="${CSS.escape(message.messageClientId)}"]`)?.getBoundingClientRect()
    const place = menu.current?.parentElement?.getBoundingClientRect()
    const height = menu.current?.offsetHeight ?? 0
    if (!row || !place) return
    const above = row.top - place.top - height - gap
    const below = row.bottom - place.top + gap
    setTop(above >= gap ? above : Math.min(below, place.height - height - gap))
  }, [message])
  const take = (item: MenuItem) => {
    chat.openMenu(undefined)
    void actions[item](message, chat)
  }
  return (
    <div className={css.place}>
      <button type="button" className={css.shade} aria-label={t.close} onClick={() => chat.openMenu(undefined)} />
      <div ref={menu} className={css.menu} role="menu" data-own={message.isSelf || undefined} style={{ top }}>
        {buildMessageMenuItems(message).map(item => (
          <button key={item} type="button" role="menuitem" onClick={() => take(item)}>
            {looks[item].icon}
            {looks[item].label()}
          </button>
        ))}
      </div>
    </div>
  )
})
