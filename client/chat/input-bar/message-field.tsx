import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useEffect, useLayoutEffect } from 'react'
import css from './input-bar.module.css'
import type { InputModel } from './input-model.ts'

interface MessageFieldProps {
  input: InputModel
  placeholder: string
  onFocus: () => void
  /** An "@" was typed that may mean somebody. */
  onAt: () => void
}

/** On a phone the keyboard's big key begins a new line, elsewhere it sends. */
const enterSends = () => matchMedia('(pointer: fine)').matches

/** Grows with its text. The cursor stands where the model wants it after an edit that changed more than was typed. */
export const MessageField = observer(function MessageField({ input, placeholder, onFocus, onAt }: MessageFieldProps) {
  const { text, cursor } = input
  useLayoutEffect(() => {
    const { field } = input
    if (!field) return
    field.style.height = 'auto'
    field.style.height = `${field.scrollHeight}px`
    const isMine = document.activeElement === field
    if (text && isMine && field.selectionStart === field.selectionEnd && field.selectionEnd !== cursor) field.setSelectionRange(cursor, cursor)
  }, [text, cursor, input])
  useEffect(() => {
    if (!input.text) return
    const timer = setTimeout(() => input.field?.focus(), 300)
    return () => clearTimeout(timer)
  }, [input])

  const typed = (field: HTMLTextAreaElement, composing = false) => {
    if (input.type(field.value, field.selectionEnd, composing)) onAt()
  }
  const pressed = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing || event.keyCode === 229 || !enterSends()) return
    event.preventDefault()
    void input.send()
  }
  return (
    <textarea
      ref={input.attach}
      className={css.field}
      rows={1}
      value={text}
      placeholder={placeholder}
      onFocus={onFocus}
      onKeyDown={pressed}
      onChange={({ target, nativeEvent }) => typed(target, (nativeEvent as InputEvent).isComposing)}
      onCompositionEnd={({ currentTarget }) => typed(currentTarget)}
      onSelect={({ currentTarget }) => input.select(currentTarget.selectionStart, currentTarget.selectionEnd)}
    />
  )
})
