import { expect, test, vi } from 'vitest'
import { playNotes, stopNotes } from './chime.ts'

test('notes are not played if they are stopped while the audio device starts', async () => {
  const OscillatorNode = vi.fn()
  const AudioContext = class {
    resume = async () => {}
    close = async () => {}
  }
  vi.stubGlobal('AudioContext', AudioContext)
  vi.stubGlobal('OscillatorNode', OscillatorNode)
  vi.stubGlobal('navigator', { userActivation: { hasBeenActive: true } })
  const played = playNotes([{ frequency: 440, at: 0, duration: 1 }])
  stopNotes()
  await played
  expect(OscillatorNode).not.toHaveBeenCalled()
  vi.unstubAllGlobals()
})
