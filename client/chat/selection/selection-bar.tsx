import { Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { askToRemove } from '#client/chat/messages/removing.ts'
import { texts } from '#ui/language.ts'
import css from './selection.module.css'
import type { Selection } from './selection.ts'

const t = texts({ remove: ['删除', 'delete'] })

/** In the place of the input bar while messages are picked: what can be done with them. */
export const SelectionBar = observer(function SelectionBar({ selection }: { selection: Selection }) {
  const { messages } = selection
  const remove = async () => {
    if (await askToRemove(messages)) selection.end()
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
