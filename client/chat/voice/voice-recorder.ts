import { makeAutoObservable, observableRef } from 'mobx'
import { ownBenefit } from '#client/vip/own-benefit.ts'
import { Microphone, type Recorder, type Recording } from '#platform/microphone.ts'

const updateInterval = 100
/** Silence, shown before a recording starts. Each level stands for a tenth of a second. */
const emptyLevels = Array<number>(28).fill(0)

/** Records a voice message, up to the time limit. */
export class VoiceRecorder {
  /** Whether the microphone is recording. */
  isRunning = false
  ms = 0
  /** Loudness from 0 to 1, the newest at the end. */
  levels: readonly number[] = emptyLevels
  readonly #onFull
  readonly #openMicrophone
  #microphone: Promise<Microphone> | undefined
  #recorder: Recorder | undefined
  /** Changes with each start and stop, so that a slow start notices that it was stopped meanwhile. */
  #startCount = 0
  #timer: ReturnType<typeof setInterval> | undefined

  /** `onFull` is called at the time limit, and has to stop the recording. */
  constructor(onFull: () => void, openMicrophone: () => Promise<Microphone> = Microphone.open) {
    this.#onFull = onFull
    this.#openMicrophone = openMicrophone
    makeAutoObservable(this, { levels: observableRef })
  }

  get mostSeconds(): number {
    return ownBenefit('voiceSeconds')
  }

  /** Opens the microphone. Called early, so that `start` need not wait. Throws if there is no microphone. */
  async open(): Promise<Microphone> {
    const open = await this.#microphone?.catch(() => undefined)
    if (open?.isOpen) return open
    open?.close()
    this.#microphone = this.#openMicrophone()
    return this.#microphone
  }

  /** Throws if there is no microphone. */
  async start(): Promise<void> {
    const run = ++this.#startCount
    this.show(0, emptyLevels)
    const microphone = await this.open()
    const recorder = await microphone.record()
    if (run !== this.#startCount) return void recorder.stop()
    this.#recorder = recorder
    this.run(true)
    this.#timer = setInterval(() => {
      this.show(recorder.ms, [...this.levels.slice(1), microphone.level()])
      if (recorder.ms >= this.mostSeconds * 1000) this.#onFull()
    }, updateInterval)
  }

  /** Returns the recording. `undefined` if none is running: the time limit and the finger may both have stopped it. */
  async stop(): Promise<Recording | undefined> {
    this.#startCount++
    clearInterval(this.#timer)
    const recorder = this.#recorder
    this.#recorder = undefined
    this.run(false)
    return recorder?.stop()
  }

  close(): void {
    void this.stop()
    void this.#microphone?.then(
      microphone => microphone.close(),
      () => {},
    )
    this.#microphone = undefined
  }

  private run(isRunning: boolean): void {
    this.isRunning = isRunning
  }

  private show(ms: number, levels: readonly number[]): void {
    this.ms = ms
    this.levels = levels
  }
}
