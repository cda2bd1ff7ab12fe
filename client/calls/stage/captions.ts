import { makeAutoObservable, runInAction, when } from 'mobx'
import type { CallPerson } from '#client/calls/call-person.ts'
import { mayTurnVoiceToText, voiceToText } from '#client/chat/ai/voice-to-text.ts'
import { ReplyCode } from '#common/reply.ts'
import { Microphone } from '#platform/microphone.ts'
import { pause } from '#platform/pause.ts'
import { showAppToast } from '#ui/toast.tsx'
import { within } from './small-place.ts'

/** A sentence ends with a pause; who makes none is written down in pieces. The service takes twenty a minute. */
const longestSentence = 12_000
const shortestSentence = 3000
const shownSentences = 2

/** Writes down what somebody says in a call. */
export class Captions {
  isOn = false
  sentences: readonly string[] = []
  left = 16
  #ear: Microphone | undefined

  constructor(
    private readonly person: CallPerson,
    public bottom: number,
  ) {
    makeAutoObservable<this, 'person'>(this, { person: false })
  }

  async toggle(): Promise<void> {
    if (this.isOn) return this.end()
    if (!(await mayTurnVoiceToText())) return
    runInAction(() => {
      this.isOn = true
    })
    await this.listen()
  }

  end(): void {
    this.isOn = false
    this.sentences = []
    this.#ear?.close()
    this.#ear = undefined
  }

  moveBy(x: number, y: number, room: { height: number }): void {
    this.left = within(this.left + x, 0, 32)
    this.bottom = within(this.bottom - y, 0, room.height - 300)
  }

  private async listen(): Promise<void> {
    while (this.isOn) {
      const sound = await this.hearSentence()
      if (sound) void this.write(sound)
    }
  }

  /** Also what was said before anybody noticed that they speak. */
  private async hearSentence(): Promise<Blob | undefined> {
    const { person } = this
    await when(() => !this.isOn || person.voice !== undefined)
    if (!this.isOn || !person.voice) return undefined
    if (!this.#ear?.isOpen) {
      this.#ear?.close()
      this.#ear = new Microphone(new MediaStream([person.voice.clone()]))
    }
    const recorder = await this.#ear.record()
    await this.until(() => person.isSpeaking)
    const hasSpoken = person.isSpeaking
    if (hasSpoken) {
      await pause(shortestSentence)
      await this.until(() => !person.isSpeaking)
    }
    const { sound } = await recorder.stop()
    return hasSpoken && this.isOn ? sound : undefined
  }

  private async until(isTrue: () => boolean): Promise<void> {
    await when(() => !this.isOn || isTrue(), { timeout: longestSentence }).catch(() => {})
  }

  private async write(sound: Blob): Promise<void> {
    const { code, data, message } = await voiceToText(sound)
    if (!this.isOn) return
    runInAction(() => {
      if (data) this.sentences = [...this.sentences, data].slice(-shownSentences)
    })
    if (code === ReplyCode.ok) return
    this.end()
    showAppToast(message ?? '')
  }
}
