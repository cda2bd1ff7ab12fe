import { makeAutoObservable, observableShallow } from 'mobx'
import { ALL_MEMBERS } from '#common/im/ids.ts'
import { type ConversationId, TEAM } from '#common/im/records.ts'
import { readInt, readJsonRecord, readRecord } from '#common/lenient.ts'
import type { Message } from '#im/sdk/types.ts'
import { session } from '#im/session.ts'
import { stored } from '#platform/storage.ts'

const keyOf = (accountId: string) => `mentions_${accountId}`

/** Messages in teams that name the signed-in account, until they are read. They outlive a restart. */
class Mentions {
  /** By conversation: client ids with their times. */
  private readonly records = new Map<ConversationId, Record<string, number>>()
  #accountId = ''

  constructor() {
    makeAutoObservable<Mentions, 'records'>(this, { records: observableShallow })
  }

  start(accountId: string): void {
    this.#accountId = accountId
    this.records.clear()
    for (const [conversationId, messages] of Object.entries(readRecord(stored.json(keyOf(accountId))))) {
      this.records.set(conversationId, Object.fromEntries(Object.entries(readRecord(messages)).map(([id, time]) => [id, readInt(time)])))
    }
  }

  reset(): void {
    this.#accountId = ''
    this.records.clear()
  }

  /** Observable. */
  hasAfter(conversationId: ConversationId, readTime: number): boolean {
    return Object.values(this.records.get(conversationId) ?? {}).some(time => time > readTime)
  }

  add(messages: readonly Message[]): void {
    const naming = messages.filter(message => this.names(message))
    if (naming.length === 0) return
    for (const { conversationId, messageClientId, createTime } of naming) {
      this.records.set(conversationId, { ...this.records.get(conversationId), [messageClientId]: createTime })
    }
    this.store()
  }

  remove(conversationId: ConversationId, messageClientId: string): void {
    const { [messageClientId]: gone, ...others } = this.records.get(conversationId) ?? {}
    if (gone === undefined) return
    this.records.set(conversationId, others)
    this.store()
  }

  removeAll(conversationId: ConversationId): void {
    if (this.records.delete(conversationId)) this.store()
  }

  /** Whether it names me, or everybody. */
  names({ isSelf, conversationType, serverExtension }: Message): boolean {
    if (isSelf || conversationType !== TEAM) return false
    const named = readRecord(readJsonRecord(serverExtension).yxAitMsg)
    return ALL_MEMBERS in named || this.#accountId in named
  }

  private store(): void {
    if (this.records.size > 0) stored.setJson(keyOf(this.#accountId), Object.fromEntries(this.records))
    else stored.remove(keyOf(this.#accountId))
  }
}
export const mentions = new Mentions()
session.onReset(() => mentions.reset())
