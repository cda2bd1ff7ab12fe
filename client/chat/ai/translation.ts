import { makeAutoObservable, observableRef, runInAction } from 'mobx'
import { TRANSLATOR } from '#common/ai.ts'
import { succeeded } from '#common/im/codes.ts'
import { randomHex } from '#common/random-hex.ts'
import type { Text } from '#common/text.ts'
import { attempt } from '#im/attempt.ts'
import { im } from '#im/sdk/im.ts'
import type { Im } from '#im/sdk/types.ts'
import { session } from '#im/session.ts'
import { stored } from '#platform/storage.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({ failed: ['模型请求异常', 'AI error'] })

/** Only the first character of the Chinese name is stored and sent, so it must be different for each language. */
export const languages: readonly Text[] = [
  ['英语', 'English'],
  ['日语', 'Japanese'],
  ['韩语', 'Korean'],
  ['俄语', 'Russian'],
  ['法语', 'French'],
  ['德语', 'German'],
]

/** Milliseconds to wait for a translation. The service waits a minute for the AI model. */
const timeout = 75_000

/** Translates drafts with an AI model. */
export class Translation {
  /** Whether the strip for translations is shown. Applies to all chats. */
  isOpen = false
  isBusy = false
  result = ''
  language = languages[0] as Text
  #requestId = ''
  #timer: ReturnType<typeof setTimeout> | undefined
  readonly #service

  constructor(service: Pick<Im, 'account' | 'call' | 'on'> = im) {
    this.#service = service
    makeAutoObservable(this, { language: observableRef })
    service.on('onAIProxyResponse', ({ requestId, code, msg }) => {
      if (requestId === this.#requestId) this.end(succeeded(code) ? msg.trim() : '')
    })
  }

  choose(language: Text): void {
    stored.setText(`${this.#service.account}_language`, language[0].charAt(0))
    this.language = language
    this.reset()
  }

  open(): void {
    const kept = stored.text(`${this.#service.account}_language`)
    this.language = languages.find(([name]) => kept && name.startsWith(kept)) ?? (languages[0] as Text)
    this.isOpen = true
  }

  close(): void {
    this.isOpen = false
    this.reset()
  }

  /** Clears the result, and ignores a reply that is still on its way. */
  reset(): void {
    clearTimeout(this.#timer)
    this.#requestId = ''
    this.isBusy = false
    this.result = ''
  }

  async translate(text: string): Promise<void> {
    this.reset()
    if (!text.trim()) return
    const requestId = randomHex(16)
    this.#requestId = requestId
    this.isBusy = true
    this.#timer = setTimeout(() => this.end(''), timeout)
    const call = {
      accountId: TRANSLATOR,
      requestId,
      content: { msg: text, type: 0 as const },
      promptVariables: { Language: this.language[0].charAt(0) },
      modelConfigParams: { temperature: 0.2 },
    }
    const isAsked = await attempt(() => this.#service.call('proxyAIModelCall', call), t.failed)
    if (!isAsked && this.#requestId === requestId) runInAction(() => this.reset())
  }

  private end(result: string): void {
    this.reset()
    this.result = result
    if (!result) showAppToast(t.failed)
  }
}
export const translation = new Translation()
session.onReset(() => translation.close())
