import { reaction } from 'mobx'
import type { CallPerson } from '#client/calls/call-person.ts'
import { Microphone } from '#platform/microphone.ts'
import { pause } from '#platform/pause.ts'

/** Milliseconds. Longer sentences are cut. */
const longestSentence = 12_000
/** Milliseconds. Recordings are not shorter, so that two people stay within the service's limit of 30 a minute. */
const shortestSentence = 4000
const checkInterval = 200
/** Loudness from 0 to 1. Quieter sounds, such as breath or a keyboard, do not count as speech. */
const loud = 0.1

/** Records what one person says in a call, sentence by sentence. */
export class Listener {
  #microphone: Microphone | undefined
  #isClosed = false
  readonly #unwatch

  constructor(
    private readonly person: CallPerson,
    private readonly onSentence: (sentence: Blob) => void,
  ) {
    // Stops recording as soon as the user switches the microphone off.
    this.#unwatch = reaction(
      () => person.voice,
      () => this.closeMicrophone(),
    )
    void this.listen()
  }

  close(): void {
    this.#isClosed = true
    this.#unwatch()
    this.closeMicrophone()
  }

  private closeMicrophone(): void {
    this.#microphone?.close()
    this.#microphone = undefined
  }

  private async listen(): Promise<void> {
    while (!this.#isClosed) {
      const { voice } = this.person
      if (voice?.readyState === 'live') await this.recordSentence(voice)
      else await pause(checkInterval)
    }
  }

  /** Starts recording before the person speaks, so that the beginning of the sentence is not lost. */
  private async recordSentence(voice: MediaStreamTrack): Promise<void> {
    const microphone = this.#microphone ?? new Microphone(new MediaStream([voice.clone()]))
    this.#microphone = microphone
    const recorder = await microphone.record()
    const speaks = () => (this.person.isMe ? microphone.level() >= loud : this.person.isSpeaking)
    const hasSpoken = await this.waitUntil(speaks, longestSentence)
    if (hasSpoken) {
      await this.waitUntil(() => false, shortestSentence)
      await this.waitUntil(() => !speaks(), longestSentence)
    }
    const { sound } = await recorder.stop()
    if (hasSpoken && !this.#isClosed) this.onSentence(sound)
  }

  /** Waits until the condition is true. Returns false after `timeout` milliseconds, or if the recording was closed. */
  private async waitUntil(isTrue: () => boolean, timeout: number): Promise<boolean> {
    for (const end = performance.now() + timeout; this.#microphone?.isOpen && performance.now() < end; await pause(checkInterval))
      if (isTrue()) return true
    return false
  }
}
