import { beforeEach, expect, test, vi } from 'vitest'

/** Calls to the audio output, in order. */
let calls: string[] = []
let notes: FakeNote[] = []
let tap = () => {}

class FakeNode {
  gain = { setValueAtTime() {}, exponentialRampToValueAtTime() {} }
  connect = (next: FakeNode) => next
}

class FakeNote extends FakeNode {
  onended = () => {}
  start = () => void calls.push('play')
  stop() {}
  disconnect = () => void calls.push('silence')
  constructor() {
    super()
    notes.push(this)
  }
}

class FakeAudioContext {
  state = 'suspended'
  async resume() {
    calls.push('resume')
  }
  async suspend() {
    calls.push('suspend')
  }
}

async function openApp() {
  vi.resetModules()
  const { openAudio, playNotes, stopNotes } = await import('./chime.ts')
  openAudio()
  const play = () => playNotes([{ frequency: 440, at: 0, duration: 1 }])
  return { play, stopNotes }
}

const newCalls = async () => {
  await Promise.resolve()
  return calls.splice(0).join()
}

beforeEach(() => {
  ;[calls, notes] = [[], []]
  vi.useFakeTimers()
  vi.stubGlobal('AudioContext', FakeAudioContext)
  vi.stubGlobal('OscillatorNode', FakeNote)
  vi.stubGlobal('GainNode', FakeNode)
  vi.stubGlobal('addEventListener', (_: 'click', listener: () => void) => (tap = listener))
  return () => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  }
})

test('the audio output starts with the first tap, and then only runs while notes play', async () => {
  const { play } = await openApp()
  expect(await newCalls()).toBe('suspend')
  tap()
  expect(await newCalls()).toBe('resume,suspend')
  play()
  expect(await newCalls()).toBe('play,resume')
  notes[0]?.onended()
  expect(await newCalls()).toBe('')
  vi.advanceTimersByTime(1000)
  expect(await newCalls()).toBe('suspend')
})

test('notes that were stopped, or that the browser or a phone call has blocked, are not played later', async () => {
  const { play, stopNotes } = await openApp()
  play()
  await newCalls()
  tap()
  expect(await newCalls()).toBe('silence,resume,suspend')
  play()
  play()
  expect(await newCalls()).toBe('play,resume,silence,play,resume')
  stopNotes()
  expect(await newCalls()).toBe('silence,suspend')
})
