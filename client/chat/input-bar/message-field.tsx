import { observer } from 'mobx-react-lite'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { hasKeys } from '#platform/keyboard.ts'
import { fitHeight } from '#ui/fit-height.ts'
import css from './input-bar.module.css'
import type { InputModel } from './input-model.ts'

interface MessageFieldProps {
  input: InputModel
  placeholder: string
  onFocus: () => void
  /** An "@" was typed that may mean somebody. */
  onAt: () => void
  onFiles: (files: readonly File[]) => void
}

/** Grows with its text. The cursor stands where the model wants it after an edit that changed more than was typed. */
export const MessageField = observer(function MessageField({ input, placeholder, onFocus, onAt, onFiles }: MessageFieldProps) {
  const { text, cursor } = input
  const isShifted = useRef(false)
  useLayoutEffect(() => {
    const { field } = input
    if (!field) return
    fitHeight(field)
    const isMine = document.activeElement === field
    if (text && isMine && field.selectionStart === field.selectionEnd && field.selectionEnd !== cursor) field.setSelectionRange(cursor, cursor)
  }, [text, cursor, input])
  useEffect(() => {
    if (!input.text && !hasKeys()) return
    const timer = setTimeout(() => {
      // A draft goes on at its end.
      input.field?.setSelectionRange(input.cursor, input.cursor)
      input.field?.focus()
    }, 300)
    return () => clearTimeout(timer)
  }, [input])

  const typed = (field: HTMLTextAreaElement, { inputType, isComposing }: Partial<InputEvent> = {}) => {
    const { value, selectionEnd: end } = field
    // Phones say what the big key does only after it was done.
    const isEnter = inputType === 'insertLineBreak' && !isShifted.current
    if (isEnter) {
      input.type(value.slice(0, end - 1) + value.slice(end), end - 1)
      void input.send()
    } else if (input.type(value, end, isComposing)) onAt()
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
      onChange={({ target, nativeEvent }) => typed(target, nativeEvent as InputEvent)}
      onCompositionEnd={({ currentTarget }) => typed(currentTarget)}
      onPaste={event => {
        const { files, types } = event.clipboardData
        // Tables and formatted texts come with a picture of themselves.
        if (files.length === 0 || types.includes('text/plain')) return
        event.preventDefault()
        onFiles([...files])
      }}
      onSelect={({ currentTarget }) => input.select(currentTarget.selectionStart, currentTarget.selectionEnd)}
    />
  )
})
