import { type MessageRef, type MessageType, P2P, type SentMessage, TEAM } from '#common/im/records.ts'
import { createTable, type Migrations, ownId } from '#server/core/tables.ts'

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

declare module '#server/core/database.ts' {
  interface Tables {
    messages: MessageRow
  }
}

export const messageTables: Migrations = {
  messages: db =>
    createTable(
      db,
      'messages',
      {
        id: ownId,
        chat: 'text',
        createTime: 'number',
        senderId: 'text',
        receiverId: 'text',
        clientId: 'text',
        type: 'number',
        text: 'text',
        rest: 'text',
        asLast: 'number',
        errorCode: 'number?',
        revokedBy: 'text?',
      },
      { unique: { messagesInOrder: ['chat', 'createTime'], messagesOnce: ['clientId', 'senderId'] } },
    ),
}

export const isInTeam = ({ chat }: Pick<MessageRow, 'chat'>): boolean => chat.startsWith(`${TEAM}|`)

export type MessageHead = Pick<MessageRow, 'id' | 'chat' | 'clientId' | 'senderId' | 'receiverId' | 'createTime'>

export function refOf(row: MessageHead): MessageRef {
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
  // A copy of the reference with more in it would take three times as long.
  return Object.assign(refOf(row), {
    messageType: row.type,
    text: row.text,
    ...JSON.parse(row.rest),
    ...(row.errorCode === null ? {} : { errorCode: row.errorCode }),
    ...(row.revokedBy === null ? {} : { revokeAccountId: row.revokedBy }),
  })
}

/** Texts and cards can be some hundred times as long, and a conversation is told anew with each change. */
const longestPreview = 1500
const longestLine = 200

/** What a conversation shows of its last message: one line. */
export function previewMessage(row: MessageRow): SentMessage {
  const message = showMessage(row)
  if (row.text.length + row.rest.length <= longestPreview) return message
  const { text, attachment, serverExtension = '', ...others } = message
  return {
    ...others,
    // A short one may say what the message is.
    ...(serverExtension.length <= longestPreview / 2 ? { serverExtension } : {}),
    text: text.slice(0, longestLine),
    ...(attachment ? { attachment: shorten(attachment, { left: longestPreview }) as SentMessage['attachment'] } : {}),
  }
}

/** The first of everything, as long as there is room. */
function shorten(value: unknown, room: { left: number }): unknown {
  if (typeof value === 'string') {
    const line = value.slice(0, Math.min(longestLine, Math.max(0, room.left)))
    room.left -= line.length
    return line
  }
  if (typeof value !== 'object' || value === null) return value
  const kept = Object.entries(value).flatMap(([key, item]) => {
    room.left -= key.length + 5
    return room.left > 0 ? [[key, shorten(item, room)] as const] : []
  })
  return Array.isArray(value) ? kept.map(([, item]) => item) : Object.fromEntries(kept)
}
