import { makeAutoObservable, observableRef } from 'mobx'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'
import { Microphone, type Recorder, type Recording } from '#platform/microphone.ts'

const mostSeconds = 30
const mostSecondsOfVips = 180
const betweenLooks = 100
/** Those that are shown, a tenth of a second each. */
const silence = Array<number>(28).fill(0)

/** One who speaks into the phone, as long as they may. */
export class VoiceRecorder {
  /** From now on, what is said is heard. */
  isRunning = false
  ms = 0
  /** How loud it was last, from 0 to 1; the newest stands at the end. */
  levels: readonly number[] = silence
  readonly #onFull
  readonly #openMicrophone
  #microphone: Promise<Microphone> | undefined
  #recorder: Recorder | undefined
  /** Each start and stop begins a new one. */
  #run = 0
  #timer: ReturnType<typeof setInterval> | undefined

  /** `onFull` is told when the time is up, and stops it. */
  constructor(onFull: () => void, openMicrophone: () => Promise<Microphone> = Microphone.open) {
    this.#onFull = onFull
    this.#openMicrophone = openMicrophone
    makeAutoObservable(this, { levels: observableRef })
  }

  get mostSeconds(): number {
    return people.badgesOf(session.accountId).vip ? mostSecondsOfVips : mostSeconds
  }

  /** May be called before it is needed, so that it starts at once. Throws without a microphone. */
  async open(): Promise<Microphone> {
    const open = await this.#microphone?.catch(() => undefined)
    if (open?.isOpen) return open
    open?.close()
    this.#microphone = this.#openMicrophone()
    return this.#microphone
  }

  /** Throws without a microphone. */
  async start(): Promise<void> {
    const run = ++this.#run
    this.show(0, silence)
    const microphone = await this.open()
    const recorder = await microphone.record()
    if (run !== this.#run) return void recorder.stop()
    this.#recorder = recorder
    this.run(true)
    this.#timer = setInterval(() => {
      this.show(recorder.ms, [...this.levels.slice(1), microphone.level()])
      if (recorder.ms >= this.mostSeconds * 1000) this.#onFull()
    }, betweenLooks)
  }

  /** What was said. Nothing when it had not begun yet, or was stopped already: finger and time limit may come together. */
  async stop(): Promise<Recording | undefined> {
    this.#run++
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
