let audio: AudioContext | undefined
/** Notes that are playing, or will. */
const notesToPlay = new Set<OscillatorNode>()
/** Milliseconds. Longer than the delay of any audio output, such as wireless headphones, so that the last note is heard in full. */
const outputDelay = 1000

interface Note {
  frequency: number
  /** Seconds from now. */
  at: number
  duration: number
  volume?: number
}

/**
 * Opens the audio output, which can take a moment, and starts it with the next tap. Otherwise, Safari would play no sounds that
 * begin between taps.
 */
export function openAudio(): void {
  const opened = new AudioContext()
  audio = opened
  void opened.suspend()
  const start = async () => {
    removeNotes()
    await opened.resume()
    suspendIfSilent()
  }
  globalThis.addEventListener('click', () => void start(), { capture: true, once: true })
}

/** Plays two soft notes for a new message. */
export const playChime = (): void =>
  playNotes([
    { frequency: 880, at: 0, duration: 0.4 },
    { frequency: 1318.5, at: 0.09, duration: 0.4 },
  ])

/** Plays notes. Browsers block them until the person has tapped. */
export function playNotes(notes: readonly Note[]): void {
  if (!audio) return
  // Removes notes that were blocked, such as during a phone call. Otherwise, all would play at once after it.
  if (audio.state !== 'running') removeNotes()
  for (const note of notes) schedule(audio, note)
  void audio.resume()
}

export function stopNotes(): void {
  removeNotes()
  suspendIfSilent()
}

function removeNotes(): void {
  for (const note of notesToPlay) note.disconnect()
  notesToPlay.clear()
}

/** Turns the audio output off while nothing plays, to save the battery. */
function suspendIfSilent(): void {
  if (notesToPlay.size === 0) void audio?.suspend()
}

function schedule(context: AudioContext, { frequency, at, duration, volume = 0.16 }: Note): void {
  const start = context.currentTime + at
  const oscillator = new OscillatorNode(context, { frequency })
  const loudness = new GainNode(context, { gain: 0 })
  loudness.gain.setValueAtTime(0.001, start)
  loudness.gain.exponentialRampToValueAtTime(volume, start + 0.02)
  loudness.gain.exponentialRampToValueAtTime(0.001, start + duration)
  oscillator.connect(loudness).connect(context.destination)
  oscillator.start(start)
  oscillator.stop(start + duration)
  notesToPlay.add(oscillator)
  oscillator.onended = () => {
    notesToPlay.delete(oscillator)
    setTimeout(suspendIfSilent, outputDelay)
  }
}
