import type { ImOperation } from '#common/im/operations.ts'
import type { Conversation, ConversationId, User } from '#common/im/records.ts'
import type { Message, SendParams } from '../types.ts'

export interface MessageRow {
  /** Identifies the message by its sender and its client id, see `keyOf`. */
  key: string
  conversationId: ConversationId
  /** The negative time, because the newest messages are read first. */
  order: number
  message: Message
  /** Set while the message is queued: the time when the person sent it. Messages leave the queue in this order. */
  queued?: number
  /** Parameters of `sendMessage`, for another attempt. */
  params?: SendParams
}

export interface Tables {
  messages: MessageRow
  conversations: Conversation
  users: User
  /** Cached replies, for the time without a connection. */
  answers: { key: string; value: unknown }
  /** Single numbers, such as the last event's sequence number (`lastSeqKey`). */
  marks: { key: string; value: number }
}
export type Table = keyof Tables

export const primaryKeys = {
  messages: 'key',
  conversations: 'conversationId',
  users: 'accountId',
  answers: 'key',
  marks: 'key',
} as const satisfies { [Name in Table]: keyof Tables[Name] }

export const createPerTable = <Kind>(make: () => Kind): Record<Table, Kind> => ({
  messages: make(),
  conversations: make(),
  users: make(),
  answers: make(),
  marks: make(),
})

/** Returns the key of a cached reply in the table `answers`. */
export const cacheKeyOf = (op: ImOperation, args?: unknown) => (args === undefined ? op : `${op} ${JSON.stringify(args)}`)

/** Key in the table `marks`: sequence number of the last stored event. */
export const lastSeqKey = 'seen events'
const historyMarkPrefix = 'whole since '
/** Key in the table `marks`. Its value is a time: the device has all messages of the conversation since then. */
export const historyCompleteSince = (conversationId: ConversationId) => historyMarkPrefix + conversationId
export const isHistoryMark = (key: string) => key.startsWith(historyMarkPrefix)

export interface MessageRange {
  /** Times in milliseconds. Messages of exactly these times are left out. */
  after?: number
  before?: number
  /** Which messages to return if there are more than `limit`. */
  prefer: 'newest' | 'oldest'
  limit?: number
}

export interface Reader {
  get<Name extends Table>(table: Name, key: string): Promise<Tables[Name] | undefined>
  all<Name extends Table>(table: Name): Promise<Tables[Name][]>
  /** Oldest first. */
  messages(conversationId: ConversationId, range: MessageRange): Promise<MessageRow[]>
  /** All queued messages, in the order in which they are sent. */
  queued(): Promise<MessageRow[]>
}

export interface Tx extends Reader {
  put<Name extends Table>(table: Name, row: Tables[Name]): void
  delete(table: Table, key: string): void
}

/**
 * Runs functions in a transaction. They must not wait for anything but the database, and may run a second time after a
 * failure.
 */
export interface Database {
  read<Result>(work: (tx: Reader) => Promise<Result>): Promise<Result>
  /** Atomic: stores all changes or none. */
  write<Result>(work: (tx: Tx) => Promise<Result>): Promise<Result>
  close(): void
}
