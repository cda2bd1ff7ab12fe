import { sql } from 'kysely'
import { ImCode } from '#common/im/codes.ts'
import type { MessagePageQuery } from '#common/im/operations.ts'
import type { MessageRef, MessageType, SentMessage } from '#common/im/records.ts'
import type { Reader } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { type Chat, chatOfMessage, openChat } from './chats.ts'
import type { OperationCall } from './operations.ts'
import { showMessage } from './tables.ts'
import { isSeen, takesPart } from './visibility.ts'

const pageSize = 100

/** What the account sees of the chat. */
export function seenMessages(db: Reader, account: string, chat: Chat) {
  return db
    .selectFrom('conversations')
    .innerJoin('messages', 'messages.chat', 'conversations.chat')
    .selectAll('messages')
    .where('conversations.chat', '=', chat.key)
    .where('conversations.accountId', '=', account)
    .where(takesPart)
    .where(isSeen)
}

export async function getMessagePage({ db, account, args }: OperationCall<'getMessagePage'>): Promise<SentMessage[]> {
  const chat = await openChat(db.read, account, args.conversationId)
  if (args.direction !== 'around' || args.anchorTime === undefined) return page(db.read, account, chat, args)
  const half = Math.ceil(args.limit / 2)
  const older = await page(db.read, account, chat, { ...args, direction: 'older', limit: half })
  const newer = await page(db.read, account, chat, { direction: 'newer', anchorTime: args.anchorTime - 1, limit: args.limit - older.length })
  return [...older, ...newer]
}

async function page(
  db: Reader,
  account: string,
  chat: Chat,
  { anchorTime, direction, limit }: Omit<MessagePageQuery, 'conversationId'>,
): Promise<SentMessage[]> {
  const newer = direction === 'newer' && anchorTime !== undefined
  let query = seenMessages(db, account, chat)
    .orderBy('messages.createTime', newer ? 'asc' : 'desc')
    .limit(limit)
  if (anchorTime !== undefined) query = query.where('messages.createTime', newer ? '>' : '<', anchorTime)
  const rows = await query.execute()
  return (newer ? rows : rows.reverse()).map(showMessage)
}

/** Rows of the messages that the account sees; the references may belong to several chats. */
export async function findSeenRows(db: Reader, account: string, refs: readonly MessageRef[]) {
  const chats = new Map<string, { chat: Chat; refs: MessageRef[] }>()
  for (const ref of refs) {
    const chat = chatOfMessage(account, ref)
    const known = chats.get(chat.key)
    if (known) known.refs.push(ref)
    else chats.set(chat.key, { chat, refs: [ref] })
  }
  const found = []
  for (const { chat, refs } of chats.values()) {
    const rows = await seenMessages(db, account, chat)
      .where('messages.senderId', 'in', [...new Set(refs.map(ref => ref.senderId))])
      .where(
        'messages.clientId',
        'in',
        refs.map(ref => ref.messageClientId),
      )
      .where('messages.revokedBy', 'is', null)
      .execute()
    // Client ids are the senders' own: those of two messages may be crossed in a third.
    found.push(...rows.filter(row => refs.some(ref => ref.senderId === row.senderId && ref.messageClientId === row.clientId)))
  }
  return found
}

export async function findSeen(db: Reader, account: string, refs: readonly MessageRef[]): Promise<SentMessage[]> {
  return (await findSeenRows(db, account, refs)).map(showMessage)
}

export async function requireSeenRow(db: Reader, account: string, ref: MessageRef) {
  const [row] = await findSeenRows(db, account, [ref])
  return row ?? refuse('该消息已撤回或删除', ImCode.messageGone)
}

export async function searchMessages({ db, account, args }: OperationCall<'searchMessages'>): Promise<SentMessage[]> {
  let query = seenMessages(db.read, account, await openChat(db.read, account, args.conversationId))
    .where('messages.revokedBy', 'is', null)
    .orderBy('messages.createTime', 'desc')
    .offset(args.page * pageSize)
    .limit(pageSize)
  if (args.text) query = query.where(sql<boolean>`lower(messages.text) like ${containing(args.text)} escape '!'`)
  if (args.types) query = query.where('messages.type', 'in', args.types as MessageType[])
  if (args.senderId) query = query.where('messages.senderId', '=', args.senderId)
  if (args.from !== undefined) query = query.where('messages.createTime', '>=', args.from)
  if (args.to !== undefined) query = query.where('messages.createTime', '<=', args.to)
  return (await query.execute()).map(showMessage)
}

const containing = (text: string) => `%${text.toLowerCase().replace(/[%_!]/g, '!$&')}%`
