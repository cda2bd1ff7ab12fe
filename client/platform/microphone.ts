/** Audio formats for recordings, in order of preference. AAC plays in all browsers, but Opus not in old versions of Safari. */
const formats = ['audio/mp4;codecs=mp4a.40.2', 'audio/webm;codecs=opus', 'audio/mp4', 'audio/ogg;codecs=opus']

export interface Recording {
  sound: Blob
  /** Duration in milliseconds. Browsers often leave it out of the recorded file. */
  ms: number
}

/** An open microphone. Open it before recording, because phones need a moment to start it and would miss the first words. */
export class Microphone {
  readonly #stream
  readonly #context = new AudioContext()
  readonly #analyser = this.#context.createAnalyser()
  readonly #samples = new Float32Array(this.#analyser.fftSize)

  constructor(stream: MediaStream) {
    this.#stream = stream
    this.#context.createMediaStreamSource(stream).connect(this.#analyser)
  }

  /**
   * Opens the microphone. The browser may ask the person for permission. Throws if there is no microphone or no permission.
   * `noMicrophoneText` explains the error.
   */
  static async open(): Promise<Microphone> {
    // Without echo cancellation, phones record in better quality. No sound is playing that could cause an echo.
    const audio = { channelCount: 1, echoCancellation: false }
    return new Microphone(await navigator.mediaDevices.getUserMedia({ audio }))
  }

  /** False after a phone call has taken the microphone, or a headset was unplugged. */
  get isOpen(): boolean {
    return this.#stream.getTracks().every(track => track.readyState === 'live')
  }

  /** Current volume, from 0 to 1. */
  level(): number {
    this.#analyser.getFloatTimeDomainData(this.#samples)
    const power = this.#samples.reduce((sum, sample) => sum + sample ** 2, 0) / this.#samples.length
    return Math.min(1, Math.sqrt(power) * 4)
  }

  /** Resolves when the recording has started. */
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
    // The recorder is already inactive if the microphone was unplugged or taken by a phone call.
    if (this.#recorder.state !== 'inactive') this.#recorder.stop()
    await this.#ended
    return { sound: new Blob(this.#pieces, { type: this.#recorder.mimeType }), ms: this.ms }
  }
}
