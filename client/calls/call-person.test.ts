import { afterEach, expect, test, vi } from 'vitest'
import { CallPerson } from './call-person.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  ['the start of 1970, as in Chromium', () => performance.timeOrigin],
  ['the start of the phone, as in Safari', () => 86_400_000],
])('a person counts as speaking until a second after the last sound, if timestamps count from %s', (_, origin) => {
  vi.useFakeTimers()
  vi.stubGlobal('MediaStream', class {})
  vi.stubGlobal(
    'Audio',
    class {
      play = async () => {}
    },
  )
  const person = new CallPerson('ben', false)
  const sound = { timestamp: origin() + performance.now(), audioLevel: 0.5 }
  person.setAudio({ getSynchronizationSources: () => [sound] } as never)
  const isSpeakingAfter = (ms: number) => {
    vi.advanceTimersByTime(ms)
    person.updateSpeaking()
    return person.isSpeaking
  }
  expect([isSpeakingAfter(0), isSpeakingAfter(900), isSpeakingAfter(200)]).toEqual([true, true, false])
})
