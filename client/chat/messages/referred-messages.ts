import { makeAutoObservable, observableShallow, runInAction } from 'mobx'
import { succeeded } from '#common/im/codes.ts'
import type { MessageRef } from '#common/im/records.ts'
import { im } from '#im/sdk/im.ts'
import type { Message } from '#im/sdk/types.ts'
import { session } from '#im/session.ts'

/** Messages that something on the screen speaks of, such as a reply or a pin. Those wanted at the same moment are fetched together. */
class ReferredMessages {
  readonly found = new Map<string, Message | 'gone'>()
  readonly #wanted = new Map<string, MessageRef>()
  /** There was no answer: they are asked for again with the next connection. */
  readonly #unanswered = new Map<string, MessageRef>()
  #isFollowing = false

  constructor() {
    makeAutoObservable(this, { found: observableShallow })
  }

  /** Follows what is taken back or changed. */
  start(): void {
    if (this.#isFollowing) return
    this.#isFollowing = true
    im.on('onMessageModified', ({ message }) => this.renew(message))
    im.on('onDataSync', () => {
      for (const reference of this.#unanswered.values()) this.want(reference)
    })
  }

  want(reference: MessageRef): void {
    if (this.found.has(reference.messageClientId)) return
    if (this.#wanted.size === 0) queueMicrotask(() => void this.fetch())
    this.#wanted.set(reference.messageClientId, reference)
  }

  reset(): void {
    this.found.clear()
    this.#unanswered.clear()
  }

  private renew(message: Message): void {
    if (this.found.has(message.messageClientId)) this.found.set(message.messageClientId, message)
  }

  private async fetch(): Promise<void> {
    const references = new Map(this.#wanted)
    this.#wanted.clear()
    const { code, data } = await im.getMessagesByRefs([...references.values()])
    const isAnswered = succeeded(code)
    runInAction(() => {
      for (const [id, reference] of references) {
        if (isAnswered) this.#unanswered.delete(id)
        else this.#unanswered.set(id, reference)
        if (isAnswered) this.found.set(id, 'gone')
      }
      for (const message of data ?? []) this.found.set(message.messageClientId, message)
    })
  }
}
export const referredMessages = new ReferredMessages()
session.onStart(() => referredMessages.start())
session.onReset(() => referredMessages.reset())
