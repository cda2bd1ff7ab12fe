import { observer } from 'mobx-react-lite'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { Tick } from '#ui/tick.tsx'
import css from './selection.module.css'
import type { Selection } from './selection.ts'

const t = texts({ pick: ['选择消息', 'Pick this message'] })

/** Covers a message while messages are being selected, so that a tap only selects it. */
export const SelectionCheckbox = observer(function SelectionCheckbox({ message, selection }: { message: Message; selection: Selection }) {
  const isPicked = selection.has(message)
  return (
    <button type="button" className={css.pick} aria-pressed={isPicked} aria-label={t.pick} onClick={() => selection.toggle(message)}>
      <Tick on={isPicked} />
    </button>
  )
})
