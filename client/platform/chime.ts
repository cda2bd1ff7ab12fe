let audio: AudioContext | undefined

/** Two soft notes. Browsers allow no sound before the page was touched for the first time. */
export async function playChime(): Promise<void> {
  if (!navigator.userActivation?.hasBeenActive) return
  audio ??= new AudioContext()
  await audio.resume()
  note(audio, 880, 0)
  note(audio, 1318.5, 0.09)
}

function note(context: AudioContext, frequency: number, delay: number): void {
  const start = context.currentTime + delay
  const oscillator = new OscillatorNode(context, { frequency })
  const volume = new GainNode(context, { gain: 0 })
  volume.gain.setValueAtTime(0.001, start)
  volume.gain.exponentialRampToValueAtTime(0.16, start + 0.02)
  volume.gain.exponentialRampToValueAtTime(0.001, start + 0.4)
  oscillator.connect(volume).connect(context.destination)
  oscillator.start(start)
  oscillator.stop(start + 0.4)
}
