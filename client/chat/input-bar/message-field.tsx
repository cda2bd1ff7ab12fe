import { observer } from 'mobx-react-lite'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { hasMouse } from '#platform/keyboard.ts'
import { fitHeight } from '#ui/fit-height.ts'
import css from './input-bar.module.css'
import type { InputModel } from './input-model.ts'

interface MessageFieldProps {
  input: InputModel
  placeholder: string
  onFocus: () => void
  /** Called after an "@" that may begin a mention. */
  onAt: () => void
  onFiles: (files: readonly File[]) => void
}

/** A text field that grows with its text. When the app changes the text, such as by deleting a whole mention, it also sets the cursor. */
export const MessageField = observer(function MessageField({ input, placeholder, onFocus, onAt, onFiles }: MessageFieldProps) {
  const { text, cursor } = input
  const isShifted = useRef(false)
  useLayoutEffect(() => {
    const { field } = input
    if (!field) return
    fitHeight(field)
    const hasFocus = document.activeElement === field
    if (text && hasFocus && field.selectionStart === field.selectionEnd && field.selectionEnd !== cursor) field.setSelectionRange(cursor, cursor)
  }, [text, cursor, input])
  useEffect(() => {
    if (!input.text && !hasMouse()) return
    const timer = setTimeout(() => {
      // Puts the cursor at the end of the draft.
      input.field?.setSelectionRange(input.cursor, input.cursor)
      input.field?.focus()
    }, 300)
    return () => clearTimeout(timer)
  }, [input])

  const onInput = (field: HTMLTextAreaElement, { inputType, isComposing }: Partial<InputEvent> = {}) => {
    const { value, selectionEnd: end } = field
    // Recognises the enter key by the line break that it has added, because phones do not report the key itself.
    const isEnter = inputType === 'insertLineBreak' && !isShifted.current
    if (isEnter) {
      input.edit(value.slice(0, end - 1) + value.slice(end), end - 1)
      void input.send()
    } else if (input.edit(value, end, isComposing)) onAt()
  }
  return (
    <textarea
      ref={input.attach}
      className={css.field}
      rows={1}
      value={text}
      placeholder={placeholder}
      onFocus={onFocus}
      enterKeyHint="send"
      onKeyDown={({ shiftKey }) => {
        isShifted.current = shiftKey
      }}
      onChange={({ target, nativeEvent }) => onInput(target, nativeEvent as InputEvent)}
      onCompositionEnd={({ currentTarget }) => onInput(currentTarget)}
      onPaste={event => {
        const { files, types } = event.clipboardData
        // Tables and formatted texts are copied together with an image of them. Only their text is pasted.
        if (files.length === 0 || types.includes('text/plain')) return
        event.preventDefault()
        onFiles([...files])
      }}
      onSelect={({ currentTarget }) => input.select(currentTarget.selectionStart, currentTarget.selectionEnd)}
    />
  )
})
