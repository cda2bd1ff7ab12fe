import { makeAutoObservable, observableShallow, runInAction } from 'mobx'
import { succeeded } from '#common/im/codes.ts'
import type { ConversationType, MessageRef } from '#common/im/records.ts'
import { readInt, readRecord, readText } from '#common/lenient.ts'
import { im } from '#im/sdk/im.ts'
import { readExtension } from '#im/sdk/message-extension.ts'
import type { Im, Message } from '#im/sdk/types.ts'
import { session } from '#im/session.ts'

/** Loads messages that the screen refers to, such as by a reply or a pin. Those needed at the same moment share a request. */
export class ReferredMessages {
  readonly found = new Map<string, Message | 'gone'>()
  readonly #wanted = new Map<string, MessageRef>()
  /** Messages whose request has failed. It is repeated after a reconnect. */
  readonly #unanswered = new Map<string, MessageRef>()
  readonly #service
  #isFollowing = false

  constructor(service: Pick<Im, 'getMessagesByRefs' | 'on'> = im) {
    this.#service = service
    makeAutoObservable(this, { found: observableShallow })
  }

  /** Updates the loaded messages when they are changed or deleted, and repeats failed requests after a reconnect. */
  start(): void {
    if (this.#isFollowing) return
    this.#isFollowing = true
    this.#service.on('onMessageModified', ({ message }) => this.renew(message.messageClientId, message))
    this.#service.on('onMessagesDeleted', ({ refs }) => {
      for (const { messageClientId } of refs) this.renew(messageClientId, 'gone')
    })
    this.#service.on('onDataSync', () => {
      for (const reference of this.#unanswered.values()) this.request(reference)
    })
  }

  request(reference: MessageRef): void {
    if (this.found.has(reference.messageClientId)) return
    if (this.#wanted.size === 0) queueMicrotask(() => void this.fetch())
    this.#wanted.set(reference.messageClientId, reference)
  }

  reset(): void {
    this.found.clear()
    this.#unanswered.clear()
  }

  private renew(messageClientId: string, message: Message | 'gone'): void {
    if (this.found.has(messageClientId)) this.found.set(messageClientId, message)
  }

  private async fetch(): Promise<void> {
    const references = new Map(this.#wanted)
    this.#wanted.clear()
    const { code, data } = await this.#service.getMessagesByRefs([...references.values()])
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

/** Finds the message that a reply refers to. Also looks in the extension, where other apps store the reference. */
export function replyReferenceOf(message: Message): MessageRef | undefined {
  const { threadReply } = message
  if (threadReply?.messageClientId) return threadReply
  const { idClient, idServer, from, receiverId, to, scene, time } = readRecord(readExtension(message).yxReplyMsg)
  if (!readText(idClient)) return undefined
  return {
    messageClientId: readText(idClient),
    messageServerId: readText(idServer),
    senderId: readText(from),
    receiverId: readText(receiverId) || readText(to),
    conversationType: ([1, 2, 3].includes(scene as number) ? scene : 1) as ConversationType,
    createTime: readInt(time),
  }
}
