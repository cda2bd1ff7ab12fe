import type { ImEvent } from '#common/im/operations.ts'
import { type MessageRef, type MessageType, P2P, type SentMessage, TEAM } from '#common/im/records.ts'
import { clustered, type Defaulted } from '#server/core/database.ts'
import type { Module } from '#server/core/module.ts'

export interface MessageRow {
  /** The message's number in the sequence of events, and its id for the app. */
  id: number
  /** One key for all who take part, see `chats.ts`. */
  chat: string
  /** Later than that of every earlier message of the chat. */
  createTime: number
  senderId: string
  receiverId: string
  clientId: string
  type: MessageType
  text: string
  /** JSON: the parts of `SentMessage` that nothing searches for. */
  rest: string
  /** 0: the conversation goes on showing the message before it. */
  asLast: 0 | 1
  /** Why only its sender sees it. */
  errorCode: number | null
  revokedBy: string | null
}

/** A chat as one account sees it. The row stays when the account deletes the conversation. */
export interface ConversationRow {
  chat: string
  accountId: string
  type: 1 | 2
  /** The peer or the team. */
  target: string
  /** Whether the conversation stands in the account's list. */
  listed: 0 | 1
  stickTop: 0 | 1
  /** 2, for teams: only managers are heard. */
  mute: 0 | 1 | 2
  unread: number
  /** Messages up to this time are hidden from the account. */
  clearedUpTo: number
  /** How far the account has read. */
  readTime: number
  /** How far it told the peer that it has read. */
  receiptTime: number
  createdAt: number
  updatedAt: number
}

/** What an account was told, see `event-log.ts`. */
interface EventRow {
  seq: number
  accountId: string
  event: ImEvent
  /** JSON. */
  data: string
  at: number
}

interface HiddenMessageRow {
  accountId: string
  messageId: number
}

interface PinRow {
  messageId: number
  chat: string
  operatorId: string
  at: number
}

interface TeamReceiptRow {
  messageId: number
  accountId: string
}

interface DndRow {
  accountId: string
  /** JSON of a `DndConfig`. */
  config: string
}
declare module '#server/core/database.ts' {
  interface Tables {
    events: EventRow
    messages: MessageRow
    conversations: Defaulted<ConversationRow, 'stickTop' | 'mute' | 'unread' | 'clearedUpTo' | 'readTime' | 'receiptTime'>
    hiddenMessages: HiddenMessageRow
    pins: PinRow
    teamReceipts: TeamReceiptRow
    dndConfigs: DndRow
  }
}

export const isInTeam = ({ chat }: Pick<MessageRow, 'chat'>): boolean => chat.startsWith(`${TEAM}|`)

export function refOf(row: MessageRow): MessageRef {
  return {
    messageClientId: row.clientId,
    messageServerId: String(row.id),
    conversationType: isInTeam(row) ? TEAM : P2P,
    senderId: row.senderId,
    receiverId: row.receiverId,
    createTime: row.createTime,
  }
}

export function showMessage(row: MessageRow): SentMessage {
  return {
    ...refOf(row),
    messageType: row.type,
    text: row.text,
    ...JSON.parse(row.rest),
    ...(row.errorCode === null ? {} : { errorCode: row.errorCode }),
    ...(row.revokedBy === null ? {} : { revokeAccountId: row.revokedBy }),
  }
}

export const imTables: NonNullable<Module['migrations']> = {
  'events in one sequence': async db => {
    await db.schema
      .createTable('events')
      .addColumn('seq', 'integer', column => column.primaryKey())
      .addColumn('accountId', 'text', column => column.notNull())
      .addColumn('event', 'text', column => column.notNull())
      .addColumn('data', 'text', column => column.notNull())
      .addColumn('at', 'bigint', column => column.notNull())
      .execute()
    await db.schema.createIndex('eventsByAccount').on('events').columns(['accountId', 'seq']).execute()
  },
  messages: async db => {
    await db.schema
      .createTable('messages')
      .addColumn('id', 'integer', column => column.primaryKey())
      .addColumn('chat', 'text', column => column.notNull())
      .addColumn('createTime', 'bigint', column => column.notNull())
      .addColumn('senderId', 'text', column => column.notNull())
      .addColumn('receiverId', 'text', column => column.notNull())
      .addColumn('clientId', 'text', column => column.notNull())
      .addColumn('type', 'integer', column => column.notNull())
      .addColumn('text', 'text', column => column.notNull())
      .addColumn('rest', 'text', column => column.notNull())
      .addColumn('asLast', 'integer', column => column.notNull())
      .addColumn('errorCode', 'integer')
      .addColumn('revokedBy', 'text')
      .execute()
    await db.schema.createIndex('messagesInOrder').unique().on('messages').columns(['chat', 'createTime']).execute()
    await db.schema.createIndex('messagesOnce').unique().on('messages').columns(['clientId', 'senderId']).execute()
  },
  conversations: async db => {
    await db.schema
      .createTable('conversations')
      .addColumn('chat', 'text', column => column.notNull())
      .addColumn('accountId', 'text', column => column.notNull())
      .addColumn('type', 'integer', column => column.notNull())
      .addColumn('target', 'text', column => column.notNull())
      .addColumn('listed', 'integer', column => column.notNull())
      .addColumn('stickTop', 'integer', column => column.notNull().defaultTo(0))
      .addColumn('mute', 'integer', column => column.notNull().defaultTo(0))
      .addColumn('unread', 'integer', column => column.notNull().defaultTo(0))
      .addColumn('clearedUpTo', 'bigint', column => column.notNull().defaultTo(0))
      .addColumn('readTime', 'bigint', column => column.notNull().defaultTo(0))
      .addColumn('receiptTime', 'bigint', column => column.notNull().defaultTo(0))
      .addColumn('createdAt', 'bigint', column => column.notNull())
      .addColumn('updatedAt', 'bigint', column => column.notNull())
      .addPrimaryKeyConstraint('conversationsKey', ['chat', 'accountId'])
      .modifyEnd(clustered)
      .execute()
    await db.schema.createIndex('conversationsByAccount').on('conversations').column('accountId').execute()
  },
  'marks on messages': async db => {
    await db.schema
      .createTable('hiddenMessages')
      .addColumn('accountId', 'text', column => column.notNull())
      .addColumn('messageId', 'integer', column => column.notNull())
      .addPrimaryKeyConstraint('hiddenMessagesKey', ['messageId', 'accountId'])
      .modifyEnd(clustered)
      .execute()
    await db.schema
      .createTable('pins')
      .addColumn('messageId', 'integer', column => column.primaryKey())
      .addColumn('chat', 'text', column => column.notNull())
      .addColumn('operatorId', 'text', column => column.notNull())
      .addColumn('at', 'bigint', column => column.notNull())
      .execute()
    await db.schema.createIndex('pinsByChat').on('pins').column('chat').execute()
    await db.schema
      .createTable('teamReceipts')
      .addColumn('messageId', 'integer', column => column.notNull())
      .addColumn('accountId', 'text', column => column.notNull())
      .addPrimaryKeyConstraint('teamReceiptsKey', ['messageId', 'accountId'])
      .modifyEnd(clustered)
      .execute()
    await db.schema
      .createTable('dndConfigs')
      .addColumn('accountId', 'text', column => column.primaryKey())
      .addColumn('config', 'text', column => column.notNull())
      .execute()
  },
}
