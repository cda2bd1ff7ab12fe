import { Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ChatModel } from '#client/chat/page/chat-model.ts'
import { t } from '#client/chat/page/chat-texts.ts'
import { confirm } from '#ui/dialogs.tsx'
import css from './selection.module.css'

/** In the place of the input bar while messages are picked: what can be done with them. */
export const SelectionBar = observer(function SelectionBar({ chat }: { chat: ChatModel }) {
  const { messages } = chat.selection
  const remove = async () => {
    if ((await confirm({ text: t.removeThis, ok: t.remove, danger: true })) && (await chat.remove(messages))) chat.selection.end()
  }
  return (
    <div className={css.bar}>
      <button type="button" disabled={messages.length === 0} onClick={() => void remove()}>
        <span>
          <Trash2 />
        </span>
        {t.remove}
      </button>
    </div>
  )
})
