import { type MouseEvent, type PointerEvent, useRef } from 'react'

const holdFor = 420
const mayMove = 10

/**
 * Holding a finger on something, or a right click. Spread the handlers over the element; the tap
 * that ends a hold is swallowed. Phones that tell a hold by themselves are not asked twice.
 */
export function useLongPress(onHold: (() => void) | undefined) {
  const hold = useRef<{ timer?: ReturnType<typeof setTimeout>; x: number; y: number; done: boolean }>({ x: 0, y: 0, done: false })
  const cancel = () => clearTimeout(hold.current.timer)
  const fire = () => {
    cancel()
    if (hold.current.done) return
    hold.current.done = true
    onHold?.()
  }
  if (!onHold) return {}
  return {
    onPointerDown(event: PointerEvent) {
      cancel()
      const touch = event.pointerType !== 'mouse'
      hold.current = { x: event.clientX, y: event.clientY, done: false, timer: touch ? setTimeout(fire, holdFor) : undefined }
    },
    onPointerMove(event: PointerEvent) {
      if (Math.hypot(event.clientX - hold.current.x, event.clientY - hold.current.y) > mayMove) cancel()
    },
    onPointerUp: cancel,
    onPointerCancel: cancel,
    onContextMenu(event: MouseEvent) {
      event.preventDefault()
      fire()
    },
    onClickCapture(event: MouseEvent) {
      if (!hold.current.done) return
      event.preventDefault()
      event.stopPropagation()
      hold.current.done = false
    },
  }
}
