import { runInAction } from 'mobx'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CallPerson } from '#client/calls/call-person.ts'
import { Listener } from './listener.ts'

const ears: { isOpen: boolean }[] = []
vi.mock('#platform/microphone.ts', () => ({
  Microphone: class {
    isOpen = true
    level = () => 0.5
    constructor() {
      ears.push(this)
    }
    close() {
      this.isOpen = false
    }
    record = async () => ({ stop: async () => ({ sound: new Blob(), ms: 0 }) })
  },
}))

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('MediaStream', class {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test("the user's own speech gets captions, too, except while the microphone is off", async () => {
  const me = new CallPerson('me', true)
  const track = { readyState: 'live', clone: () => track } as unknown as MediaStreamTrack
  const setVoice = (voice?: MediaStreamTrack) =>
    runInAction(() => {
      me.voice = voice
    })
  const heard = vi.fn()
  const openEars = () => ears.filter(({ isOpen }) => isOpen).length
  setVoice(track)
  const listener = new Listener(me, heard)
  await vi.advanceTimersByTimeAsync(20_000)
  expect([heard.mock.calls.length, openEars()]).toEqual([1, 1])

  setVoice()
  expect(openEars()).toBe(0)
  await vi.advanceTimersByTimeAsync(1000)
  // The second sentence was cut off when the microphone was switched off, but still arrives.
  expect(heard).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(60_000)
  expect([heard.mock.calls.length, openEars()]).toEqual([2, 0])

  setVoice(track)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(heard).toHaveBeenCalledTimes(3)
  listener.close()
  expect(openEars()).toBe(0)
})
