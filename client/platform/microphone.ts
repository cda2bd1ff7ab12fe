/**
 * What the recorder writes: the first that this browser knows. AAC plays in every browser, Opus in all but old
 * Safaris, which write AAC themselves.
 */
const formats = ['audio/mp4;codecs=mp4a.40.2', 'audio/webm;codecs=opus', 'audio/mp4', 'audio/ogg;codecs=opus']

export interface Recording {
  sound: Blob
  /** The file itself does not tell it: it is written while somebody speaks. */
  ms: number
}

/** Hears from the moment it is open, so that no first word is lost while the phone wakes it up. */
export class Microphone {
  readonly #stream
  readonly #context = new AudioContext()
  readonly #analyser = this.#context.createAnalyser()
  readonly #samples = new Float32Array(this.#analyser.fftSize)

  constructor(stream: MediaStream) {
    this.#stream = stream
    this.#context.createMediaStreamSource(stream).connect(this.#analyser)
  }

  /** The browser may ask the person first. Throws when there is nothing to hear with; `noMicrophoneText` says why. */
  static async open(): Promise<Microphone> {
    // Nothing sounds meanwhile that could echo, and phones hear better when they are not told to expect a call.
    const audio = { channelCount: 1, echoCancellation: false }
    return new Microphone(await navigator.mediaDevices.getUserMedia({ audio }))
  }

  /** The phone takes it away for a call, and a headset can be unplugged. */
  get isOpen(): boolean {
    return this.#stream.getTracks().every(track => track.readyState === 'live')
  }

  /** How loud it is right now, from 0 to 1. */
  level(): number {
    this.#analyser.getFloatTimeDomainData(this.#samples)
    const power = this.#samples.reduce((sum, sample) => sum + sample ** 2, 0) / this.#samples.length
    return Math.min(1, Math.sqrt(power) * 4)
  }

  /** Answers as soon as it runs. */
  async record(): Promise<Recorder> {
    void this.#context.resume()
    const mimeType = formats.find(format => MediaRecorder.isTypeSupported(format))
    const recorder = new MediaRecorder(this.#stream, { mimeType, audioBitsPerSecond: 64_000 })
    const hasStarted = new Promise((resolve, reject) => {
      recorder.onstart = resolve
      recorder.onerror = reject
    })
    const recording = new Recorder(recorder)
    recorder.start()
    await hasStarted
    return recording
  }

  close(): void {
    for (const track of this.#stream.getTracks()) track.stop()
    void this.#context.close()
  }
}

export class Recorder {
  readonly #recorder
  readonly #pieces: Blob[] = []
  readonly #begin = performance.now()
  readonly #ended
  #end: number | undefined

  constructor(recorder: MediaRecorder) {
    this.#recorder = recorder
    recorder.ondataavailable = ({ data }) => this.#pieces.push(data)
    this.#ended = new Promise<void>(resolve => {
      recorder.onstop = () => {
        this.#end ??= performance.now()
        resolve()
      }
    })
  }

  get ms(): number {
    return Math.round((this.#end ?? performance.now()) - this.#begin)
  }

  async stop(): Promise<Recording> {
    this.#end ??= performance.now()
    // It has ended by itself when the microphone was taken away.
    if (this.#recorder.state !== 'inactive') this.#recorder.stop()
    await this.#ended
    return { sound: new Blob(this.#pieces, { type: this.#recorder.mimeType }), ms: this.ms }
  }
}
