import { type PointerEvent, useRef } from 'react'
import css from './sheet.module.css'

const farEnough = 72

/** The handle at the top of a sheet. Dragging it down closes the sheet. */
export function SheetHandle({ onClose }: { onClose: () => void }) {
  const from = useRef(0)
  const sheet = useRef<HTMLElement>(null)
  const end = (event: PointerEvent) => {
    if (sheet.current) sheet.current.style.translate = ''
    sheet.current = null
    if (event.type === 'pointerup' && event.clientY - from.current > farEnough) onClose()
  }
  return (
    <div
      className={css.handle}
      onPointerDown={event => {
        from.current = event.clientY
        sheet.current = event.currentTarget.parentElement
        event.currentTarget.setPointerCapture(event.pointerId)
      }}
      onPointerMove={event => {
        if (sheet.current) sheet.current.style.translate = `0 ${Math.max(0, event.clientY - from.current)}px`
      }}
      onPointerUp={end}
      onPointerCancel={end}
    />
  )
}
