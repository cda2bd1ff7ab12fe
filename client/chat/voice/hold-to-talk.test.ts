import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { people } from '#im/people/people.ts'
import type { Microphone, Recording } from '#platform/microphone.ts'
import { language } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'
import { HoldToTalk } from './hold-to-talk.ts'

vi.mock('#ui/toast.tsx', () => ({ showAppToast: vi.fn() }))

beforeEach(() => {
  vi.useFakeTimers()
  vi.mocked(showAppToast).mockClear()
  language.choose('en')
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** A button whose recorder takes a moment to start. */
function setUp() {
  const running = new Set<object>()
  const microphone = {
    isOpen: true,
    level: () => 0.5,
    close: () => {},
    async record() {
      await vi.advanceTimersByTimeAsync(0)
      const begin = Date.now()
      const recorder = {
        get ms() {
          return Date.now() - begin
        },
        async stop(): Promise<Recording> {
          running.delete(recorder)
          return { sound: new Blob(), ms: Date.now() - begin }
        },
      }
      running.add(recorder)
      return recorder
    },
  }
  const sent: number[] = []
  const talk = new HoldToTalk(
    ({ ms }) => void sent.push(ms),
    async () => microphone as unknown as Microphone,
  )
  return { talk, sent, running }
}

test.each([
  ['lifted too early, nothing is sent, and a toast says why', 1000, 0, [], 'Talk too short'],
  ['lifted on the button, the recording is sent', 1001, 51.5, [1001], undefined],
  ['lifted outside the button, nothing is sent', 5000, 51.6, [], undefined],
  ['lifted outside the button at once, nothing is sent', 200, 90, [], undefined],
])('when the finger is %s', async (_, ms, distance, expected, toast) => {
  const { talk, sent, running } = setUp()
  await talk.press()
  await vi.advanceTimersByTimeAsync(ms)
  talk.move(distance)
  await talk.release()
  expect(sent).toEqual(expected)
  expect(vi.mocked(showAppToast).mock.calls[0]?.[0]).toBe(toast)
  expect(running.size).toBe(0)
})

test.each([
  [false, 30],
  [true, 180],
])('a voice message is sent once at the time limit, even if the finger is lifted then; VIP: %s', async (vip, seconds) => {
  vi.spyOn(people, 'badgesOf').mockReturnValue({ vip } as never)
  const { talk, sent } = setUp()
  await talk.press()
  await vi.advanceTimersByTimeAsync(seconds * 1000 - 100)
  expect(talk.isHeld).toBe(true)
  vi.advanceTimersByTime(100)
  await Promise.all([talk.release(), talk.release()])
  await vi.advanceTimersByTimeAsync(1000)
  expect(sent).toEqual([seconds * 1000])
})

test('lifting the finger before the recorder has started leaves no recording running', async () => {
  const { talk, sent, running } = setUp()
  const pressing = talk.press()
  await talk.release()
  await pressing
  expect([sent, running.size, talk.isHeld]).toEqual([[], 0, false])
  expect(showAppToast).not.toHaveBeenCalled()
})
