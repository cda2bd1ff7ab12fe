let audio: AudioContext | undefined

interface Note {
  frequency: number
  /** Seconds from now. */
  at: number
  lasts: number
  volume?: number
}

/** Two soft notes, for a message. */
export const playChime = (): Promise<void> =>
  playNotes([
    { frequency: 880, at: 0, lasts: 0.4 },
    { frequency: 1318.5, at: 0.09, lasts: 0.4 },
  ])

/** Browsers allow no sound before the page was touched for the first time. */
export async function playNotes(notes: readonly Note[]): Promise<void> {
  if (!navigator.userActivation?.hasBeenActive) return
  audio ??= new AudioContext()
  const context = audio
  await context.resume()
  // A call that is refused at once ends them before they begin.
  if (context === audio) for (const note of notes) play(context, note)
}

/** Cuts off what still sounds. */
export function endNotes(): void {
  void audio?.close()
  audio = undefined
}

function play(context: AudioContext, { frequency, at, lasts, volume = 0.16 }: Note): void {
  const start = context.currentTime + at
  const oscillator = new OscillatorNode(context, { frequency })
  const loudness = new GainNode(context, { gain: 0 })
  loudness.gain.setValueAtTime(0.001, start)
  loudness.gain.exponentialRampToValueAtTime(volume, start + 0.02)
  loudness.gain.exponentialRampToValueAtTime(0.001, start + lasts)
  oscillator.connect(loudness).connect(context.destination)
  oscillator.start(start)
  oscillator.stop(start + lasts)
}
