import { beforeEach, expect, test, vi } from 'vitest'
import { type Drawing, Gestures } from './gestures.ts'

let drawn: Drawing
const turn = vi.fn()
const close = vi.fn()
let gestures: Gestures

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  gestures = new Gestures({
    view: () => ({ width: 400, height: 800 }),
    picture: () => ({ width: 1200, height: 800 }),
    hasNeighbour: step => step === 1,
    draw: drawing => {
      drawn = drawing
    },
    turn,
    close,
  })
})

/** One finger along a straight way; slow enough to count for its length alone. */
function drag(x: number, y: number, ms = 2000) {
  gestures.down(1, { x: 0, y: 0 })
  gestures.move(1, { x: x / 2, y: y / 2 })
  vi.advanceTimersByTime(ms)
  gestures.move(1, { x, y })
  gestures.up(1)
}

test.each([
  ['far to the left', -200, 0, 2000, 1, 0],
  ['a flick to the left', -60, 0, 50, 1, 0],
  ['a little to the left', -60, 0, 2000, 0, 0],
  ['to the right, where nothing is', 200, 0, 2000, 0, 0],
  ['far down', 0, 200, 2000, 0, 1],
  ['up', 0, -200, 2000, 0, 0],
])('%s', (_, x, y, ms, turns, closes) => {
  drag(x, y, ms)
  expect([turn.mock.calls.length, close.mock.calls.length]).toEqual([turns, closes])
})

const tap = (x: number, y: number) => {
  gestures.down(1, { x, y })
  gestures.up(1)
}

test('one tap closes, two zoom in on the spot and out again', () => {
  tap(50, 0)
  vi.advanceTimersByTime(100)
  tap(50, 0)
  expect(drawn.place).toEqual({ scale: 2, x: -50, y: 0 })
  tap(0, 0)
  tap(0, 0)
  expect(drawn.place.scale).toBe(1)
  expect(close).not.toHaveBeenCalled()
  tap(0, 0)
  vi.advanceTimersByTime(300)
  expect(close).toHaveBeenCalledOnce()
})

test('two fingers zoom around their middle, and a zoomed picture turns the page only at its edge', () => {
  gestures.down(1, { x: -50, y: 0 })
  gestures.down(2, { x: 50, y: 0 })
  gestures.move(1, { x: -100, y: 0 })
  gestures.move(2, { x: 100, y: 0 })
  gestures.up(1)
  gestures.up(2)
  expect(drawn.place).toEqual({ scale: 2, x: 0, y: 0 })

  drag(-300, 0)
  expect([drawn.place.x, turn.mock.calls.length]).toEqual([-200, 0])
  drag(-300, 0)
  expect(turn).toHaveBeenCalledWith(1)
})
