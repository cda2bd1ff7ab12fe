import { playNotes, stopNotes } from '#platform/chime.ts'

const tunes = {
  /** Four rising notes, played twice. */
  incoming: {
    every: 3600,
    notes: [0, 1.1].flatMap(at =>
      [659.3, 830.6, 987.8, 1318.5].map((frequency, index) => ({
        frequency,
        at: at + index * 0.14,
        duration: index === 3 ? 0.7 : 0.3,
        volume: 0.24,
      })),
    ),
    shakes: [500, 600, 500],
  },
  /** The usual tone that callers hear while the other phone rings. */
  calling: { every: 5000, notes: [{ frequency: 450, at: 0, duration: 1.4, volume: 0.08 }], shakes: [] },
}

/** Plays a tune again and again. Returns a function that stops it. */
export function ring(tune: keyof typeof tunes): () => void {
  const { every, notes, shakes } = tunes[tune]
  const play = () => {
    playNotes(notes)
    if (shakes.length > 0) navigator.vibrate?.(shakes)
  }
  play()
  const timer = setInterval(play, every)
  return () => {
    clearInterval(timer)
    stopNotes()
    if (shakes.length > 0) navigator.vibrate?.(0)
  }
}
