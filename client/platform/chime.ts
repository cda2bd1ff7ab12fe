let audio: AudioContext | undefined

interface Note {
  frequency: number
  /** Seconds from now. */
  at: number
  duration: number
  volume?: number
}

/** Plays two soft notes for a new message. */
export const playChime = (): Promise<void> =>
  playNotes([
    { frequency: 880, at: 0, duration: 0.4 },
    { frequency: 1318.5, at: 0.09, duration: 0.4 },
  ])

/** Plays notes. Does nothing until the person has touched the page, because browsers block sound before that. */
export async function playNotes(notes: readonly Note[]): Promise<void> {
  if (!navigator.userActivation?.hasBeenActive) return
  audio ??= new AudioContext()
  const context = audio
  await context.resume()
  // `stopNotes` may have been called while the audio device was starting, as when a call is declined immediately.
  if (context === audio) for (const note of notes) play(context, note)
}

export function stopNotes(): void {
  void audio?.close()
  audio = undefined
}

function play(context: AudioContext, { frequency, at, duration, volume = 0.16 }: Note): void {
  const start = context.currentTime + at
  const oscillator = new OscillatorNode(context, { frequency })
  const loudness = new GainNode(context, { gain: 0 })
  loudness.gain.setValueAtTime(0.001, start)
  loudness.gain.exponentialRampToValueAtTime(volume, start + 0.02)
  loudness.gain.exponentialRampToValueAtTime(0.001, start + duration)
  oscillator.connect(loudness).connect(context.destination)
  oscillator.start(start)
  oscillator.stop(start + duration)
}
