import { type MessageRef, type MessageType, P2P, type SentMessage, TEAM } from '#common/im/records.ts'
import { createTable, type Migrations, ownId } from '#server/core/tables.ts'

export interface MessageRow {
  /** Sequence number of the message, and its id for the app. */
  id: number
  /** The key of the `Chat`, which all participants share. */
  chat: string
  /** Later than the time of every earlier message in the chat. */
  createTime: number
  senderId: string
  receiverId: string
  clientId: string
  type: MessageType
  text: string
  /** JSON of all other fields of `SentMessage`. */
  rest: string
  /** 0: conversations never show this message as their last one. */
  asLast: 0 | 1
  /** Why only the sender can see the message. Null if the receivers can see it, too. */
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
  // Extends the new object. Copying it with `...` would take three times as long.
  return Object.assign(refOf(row), {
    messageType: row.type,
    text: row.text,
    ...JSON.parse(row.rest),
    ...(row.errorCode === null ? {} : { errorCode: row.errorCode }),
    ...(row.revokedBy === null ? {} : { revokeAccountId: row.revokedBy }),
  })
}

/**
 * UTF-16 units in the preview of a conversation's last message. Whole messages can be a hundred times as long, and each
 * change of a conversation sends its last message again.
 */
const longestPreview = 1500
/** UTF-16 units in each text of a preview. */
const longestLine = 200

/** Returns the last message of a conversation, shortened to what fits into one line. */
export function previewMessage(row: MessageRow): SentMessage {
  const message = showMessage(row)
  if (row.text.length + row.rest.length <= longestPreview) return message
  const { text, attachment, serverExtension = '', ...others } = message
  return {
    ...others,
    // A short extension stays, since it may say what kind of message this is.
    ...(serverExtension.length <= longestPreview / 2 ? { serverExtension } : {}),
    text: text.slice(0, longestLine),
    ...(attachment ? { attachment: shorten(attachment, { left: longestPreview }) as SentMessage['attachment'] } : {}),
  }
}

/** Shortens all texts in an attachment, and drops the fields for which there is no room left. */
function shorten(value: unknown, room: { left: number }): unknown {
  if (typeof value === 'string') {
    const shortened = value.slice(0, Math.min(longestLine, Math.max(0, room.left)))
    room.left -= shortened.length
    return shortened
  }
  if (typeof value !== 'object' || value === null) return value
  const kept = Object.entries(value).flatMap(([key, item]) => {
    room.left -= key.length + 5
    return room.left > 0 ? [[key, shorten(item, room)] as const] : []
  })
  return Array.isArray(value) ? kept.map(([, item]) => item) : Object.fromEntries(kept)
}
