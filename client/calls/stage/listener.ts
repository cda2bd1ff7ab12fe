import { reaction } from 'mobx'
import type { CallPerson } from '#client/calls/call-person.ts'
import { Microphone } from '#platform/microphone.ts'
import { pause } from '#platform/pause.ts'

/** Milliseconds after which a long sentence is cut. The service converts 30 recordings a minute, which two people never reach. */
const longestSentence = 12_000
const shortestSentence = 4000
const looksEvery = 200
/** Loudness from 0 to 1. The user's breath and keyboard are quieter than this. */
const loud = 0.1

/** Records what one person says in a call, sentence by sentence. */
export class Listener {
  #ear: Microphone | undefined
  #isClosed = false
  readonly #unwatch

  constructor(
    private readonly person: CallPerson,
    private readonly heard: (sentence: Blob) => void,
  ) {
    // Stops recording as soon as the user switches the microphone off.
    this.#unwatch = reaction(
      () => person.voice,
      () => this.closeEar(),
    )
    void this.listen()
  }

  close(): void {
    this.#isClosed = true
    this.#unwatch()
    this.closeEar()
  }

  private closeEar(): void {
    this.#ear?.close()
    this.#ear = undefined
  }

  private async listen(): Promise<void> {
    while (!this.#isClosed) {
      const { voice } = this.person
      if (voice?.readyState === 'live') await this.hearSentence(voice)
      else await pause(looksEvery)
    }
  }

  /** Starts recording before the person speaks, so that the beginning of the sentence is not lost. */
  private async hearSentence(voice: MediaStreamTrack): Promise<void> {
    const ear = this.#ear ?? new Microphone(new MediaStream([voice.clone()]))
    this.#ear = ear
    const recorder = await ear.record()
    const speaks = () => (this.person.isMe ? ear.level() >= loud : this.person.isSpeaking)
    const hasSpoken = await this.until(speaks, longestSentence)
    if (hasSpoken) {
      await this.until(() => false, shortestSentence)
      await this.until(() => !speaks(), longestSentence)
    }
    const { sound } = await recorder.stop()
    if (hasSpoken && !this.#isClosed) this.heard(sound)
  }

  /** Waits until the condition is true. Returns false after `patience` milliseconds, or if the recording was closed. */
  private async until(isTrue: () => boolean, patience: number): Promise<boolean> {
    for (const end = performance.now() + patience; this.#ear?.isOpen && performance.now() < end; await pause(looksEvery)) if (isTrue()) return true
    return false
  }
}
