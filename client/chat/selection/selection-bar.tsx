import { Forward, Layers, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { askToRemove } from '#client/chat/messages/removing.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { texts } from '#ui/language.ts'
import { forwardSelection, merged, oneByOne } from './forward-selection.ts'
import css from './selection.module.css'
import type { Selection } from './selection.ts'

const t = texts({
  merge: ['合并转发', 'Merge Forward'],
  forward: ['逐条转发', 'Items Forward'],
  remove: ['删除', 'delete'],
})

interface SelectionBarProps {
  selection: Selection
  session: ChatSession
}

/** Replaces the input bar while messages are being selected. Its buttons forward or delete them. */
export const SelectionBar = observer(function SelectionBar({ selection, session }: SelectionBarProps) {
  const { messages } = selection
  const remove = async () => {
    if (await askToRemove(messages)) selection.end()
  }
  const button = (label: string, icon: ReactNode, run: () => Promise<void>, danger?: boolean) => (
    <button type="button" disabled={messages.length === 0} data-danger={danger} onClick={() => void run()}>
      <span>{icon}</span>
      {label}
    </button>
  )
  return (
    <div className={css.bar}>
      {button(t.merge, <Layers />, () => forwardSelection(selection, session, merged))}
      {button(t.forward, <Forward />, () => forwardSelection(selection, session, oneByOne))}
      {button(t.remove, <Trash2 />, remove, true)}
    </div>
  )
})
