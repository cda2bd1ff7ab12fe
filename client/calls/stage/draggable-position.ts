import { makeAutoObservable } from 'mobx'
import { type PointerEvent, useRef } from 'react'

interface Size {
  width: number
  height: number
}

/** Pixels at the top and bottom of the page that the dragged element cannot cover. */
const margin = { top: 60, foot: 40 }

/** Size and position of a small element that the user can drag over a page. */
export class DraggablePosition {
  constructor(
    readonly size: Size,
    public right: number,
    public top: number,
  ) {
    makeAutoObservable(this, { size: false })
  }

  moveBy(x: number, y: number, room: Size): void {
    const { width, height } = this.size
    this.right = clamp(this.right - x, 0, room.width - width)
    this.top = clamp(this.top + y, margin.top, room.height - margin.foot - height)
  }
}

export const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most))

/** Pixels. A finger that moves less than this taps, and does not drag. */
const tapTolerance = 8

/** Handlers for an element that can be tapped, and dragged if it has a `position`. */
export function useTapOrDrag(position: Pick<DraggablePosition, 'moveBy'> | undefined, onTap?: () => void) {
  const finger = useRef<{ x: number; y: number; isMoving: boolean }>(undefined)
  return {
    onPointerDown({ clientX: x, clientY: y }: PointerEvent): void {
      finger.current = { x, y, isMoving: false }
    },
    onPointerMove({ clientX, clientY, buttons, currentTarget, pointerId }: PointerEvent<HTMLElement>): void {
      const { current } = finger
      const room = currentTarget.offsetParent
      if (!position || !current || !buttons || !room) return
      const [x, y] = [clientX - current.x, clientY - current.y]
      if (!current.isMoving && Math.hypot(x, y) < tapTolerance) return
      currentTarget.setPointerCapture(pointerId)
      position.moveBy(x, y, { width: room.clientWidth, height: room.clientHeight })
      finger.current = { x: clientX, y: clientY, isMoving: true }
    },
    onClick(): void {
      if (!finger.current?.isMoving) onTap?.()
      finger.current = undefined
    },
  }
}
