import { makeAutoObservable } from 'mobx'
import { type PointerEvent, useRef } from 'react'

interface Size {
  width: number
  height: number
}

/** It covers neither the top of the screen nor its foot. */
const margin = { top: 60, foot: 40 }

/** Where something small lies over a page. */
export class SmallPlace {
  constructor(
    readonly size: Size,
    public right: number,
    public top: number,
  ) {
    makeAutoObservable(this, { size: false })
  }

  moveBy(x: number, y: number, room: Size): void {
    const { width, height } = this.size
    this.right = within(this.right - x, 0, room.width - width)
    this.top = within(this.top + y, margin.top, room.height - margin.foot - height)
  }
}

export const within = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most))

/** From here on a finger means it. */
const slack = 8

/** A tap does what something is for; a finger moves what has a place. */
export function useMoving(place: Pick<SmallPlace, 'moveBy'> | undefined, onTap?: () => void) {
  const finger = useRef<{ x: number; y: number; isMoving: boolean }>(undefined)
  return {
    onPointerDown({ clientX: x, clientY: y }: PointerEvent): void {
      finger.current = { x, y, isMoving: false }
    },
    onPointerMove({ clientX, clientY, buttons, currentTarget, pointerId }: PointerEvent<HTMLElement>): void {
      const { current } = finger
      const room = currentTarget.offsetParent
      if (!place || !current || !buttons || !room) return
      const [x, y] = [clientX - current.x, clientY - current.y]
      if (!current.isMoving && Math.hypot(x, y) < slack) return
      currentTarget.setPointerCapture(pointerId)
      place.moveBy(x, y, { width: room.clientWidth, height: room.clientHeight })
      finger.current = { x: clientX, y: clientY, isMoving: true }
    },
    onClick(): void {
      if (!finger.current?.isMoving) onTap?.()
      finger.current = undefined
    },
  }
}
