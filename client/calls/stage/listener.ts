import { reaction } from 'mobx'
import type { CallPerson } from '#client/calls/call-person.ts'
import { Microphone } from '#platform/microphone.ts'
import { pause } from '#platform/pause.ts'

/** A sentence ends with a pause; who makes none is heard in pieces. The service writes down thirty a minute, which two people never reach. */
const longestSentence = 12_000
const shortestSentence = 4000
const looksEvery = 200
/** The own voice: breath and keys are quieter. */
const loud = 0.1

/** Hears one person of a call, sentence after sentence. */
export class Listener {
  #ear: Microphone | undefined
  #isClosed = false
  readonly #unwatch

  constructor(
    private readonly person: CallPerson,
    private readonly heard: (sentence: Blob) => void,
  ) {
    // What is said with the microphone off is nobody's business: the ear closes at once.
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

  /** Also what was said before anybody noticed that they speak. */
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

  /** False when it took too long, or there is nothing more to hear. */
  private async until(isTrue: () => boolean, patience: number): Promise<boolean> {
    for (const end = performance.now() + patience; this.#ear?.isOpen && performance.now() < end; await pause(looksEvery)) if (isTrue()) return true
    return false
  }
}
