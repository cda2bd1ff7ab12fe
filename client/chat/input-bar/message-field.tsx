import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, type RefObject, useEffect, useLayoutEffect } from 'react'
import css from './input-bar.module.css'
import type { InputModel } from './input-model.ts'

interface MessageFieldProps {
  ref: RefObject<HTMLTextAreaElement | null>
  input: InputModel
  placeholder: string
  onFocus: () => void
  /** An "@" was typed that may mean somebody. */
  onAt: () => void
}

/** On a phone the keyboard's big key begins a new line, elsewhere it sends. */
const enterSends = () => matchMedia('(pointer: fine)').matches

/** Grows with its text. The cursor stands where the model wants it after an edit that changed more than was typed. */
export const MessageField = observer(function MessageField({ ref, input, placeholder, onFocus, onAt }: MessageFieldProps) {
  const { text, cursor } = input
  useLayoutEffect(() => {
    const field = ref.current
    if (!field) return
    field.style.height = 'auto'
    field.style.height = `${field.scrollHeight}px`
    const isMine = document.activeElement === field
    if (text && isMine && field.selectionStart === field.selectionEnd && field.selectionEnd !== cursor) field.setSelectionRange(cursor, cursor)
  }, [text, cursor, ref])
  useEffect(() => {
    if (!input.text) return
    const timer = setTimeout(() => ref.current?.focus(), 300)
    return () => clearTimeout(timer)
  }, [input, ref])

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
      ref={ref}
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
