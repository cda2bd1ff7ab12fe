import { makeAutoObservable, runInAction } from 'mobx'
import type { CallPerson } from '#client/calls/call-person.ts'
import { ensureVipForSpeech, voiceToText } from '#client/chat/ai/voice-to-text.ts'
import { ReplyCode } from '#common/reply.ts'
import { showAppToast } from '#ui/toast.tsx'
import { clamp } from './draggable-position.ts'
import { Listener } from './listener.ts'

const shownSentences = 2
/** Pixels. The lower edge of the captions is always at least this far from the top of the page. */
export const spaceForCaptions = 300

interface Sentence {
  /** The person who said the sentence. */
  accountId: string
  text: string
}

/** Converts what is said in a call to text. */
export class Captions {
  isOn = false
  sentences: readonly Sentence[] = []
  left = 16
  readonly #people
  #listeners: readonly Listener[] = []

  constructor(
    people: readonly CallPerson[],
    public bottom: number,
  ) {
    this.#people = people
    makeAutoObservable(this)
  }

  toggle(): void {
    if (this.isOn) this.end()
    else if (ensureVipForSpeech()) this.begin()
  }

  private begin(): void {
    this.isOn = true
    this.#listeners = this.#people.map(person => new Listener(person, sound => void this.write(person, sound)))
  }

  end(): void {
    this.isOn = false
    this.sentences = []
    for (const listener of this.#listeners) listener.close()
    this.#listeners = []
  }

  moveBy(x: number, y: number, room: { height: number }): void {
    this.left = clamp(this.left + x, 0, 32)
    this.bottom = clamp(this.bottom - y, 0, room.height - spaceForCaptions)
  }

  private async write({ accountId }: CallPerson, sound: Blob): Promise<void> {
    const { code, data: text, message } = await voiceToText(sound)
    if (!this.isOn) return
    runInAction(() => {
      if (text) this.sentences = [...this.sentences, { accountId, text }].slice(-shownSentences)
    })
    if (code === ReplyCode.ok) return
    this.end()
    showAppToast(message ?? '')
  }
}
