import { makeAutoObservable, observableShallow, runInAction } from 'mobx'
import { succeeded } from '#common/im/codes.ts'
import type { ConversationType, MessageRef } from '#common/im/records.ts'
import { readInt, readJsonRecord, readRecord, readText } from '#common/lenient.ts'
import { im } from '#im/sdk/im.ts'
import type { Message } from '#im/sdk/types.ts'
import { session } from '#im/session.ts'

/** What a message answers. Other apps write it into the extension. */
export function replyReferenceOf({ threadReply, serverExtension }: Pick<Message, 'threadReply' | 'serverExtension'>): MessageRef | undefined {
  if (threadReply?.messageClientId) return threadReply
  const { idClient, idServer, from, receiverId, to, scene, time } = readRecord(readJsonRecord(serverExtension).yxReplyMsg)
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

/** Messages that replies on the screen answer. Those wanted at the same moment are fetched together. */
class QuotedMessages {
  readonly found = new Map<string, Message | 'gone'>()
  private readonly wanted = new Map<string, MessageRef>()
  private following: (() => void) | undefined

  constructor() {
    makeAutoObservable<QuotedMessages, 'wanted' | 'following'>(this, {
      found: observableShallow,
      wanted: false,
      following: false,
    })
  }

  /** Follows what is taken back or changed. */
  start(): void {
    this.following ??= im.on('onMessageModified', ({ message }) => this.renew(message))
  }

  want(reference: MessageRef): void {
    if (this.found.has(reference.messageClientId)) return
    if (this.wanted.size === 0) queueMicrotask(() => void this.fetch())
    this.wanted.set(reference.messageClientId, reference)
  }

  reset(): void {
    this.found.clear()
  }

  private renew(message: Message): void {
    if (this.found.has(message.messageClientId)) this.found.set(message.messageClientId, message)
  }

  /** Without an answer nothing is known: the next row that shows it asks again. */
  private async fetch(): Promise<void> {
    const references = [...this.wanted.values()]
    this.wanted.clear()
    const { code, data } = await im.getMessagesByRefs(references)
    if (!succeeded(code)) return
    runInAction(() => {
      for (const { messageClientId } of references) this.found.set(messageClientId, 'gone')
      for (const message of data ?? []) this.found.set(message.messageClientId, message)
    })
  }
}
export const quotedMessages = new QuotedMessages()
session.onStart(() => quotedMessages.start())
session.onReset(() => quotedMessages.reset())
