import { isAiReply } from '#common/ai.ts'
import { extensionOf } from '#common/files.ts'
import { conversationIdFor, newMessageId } from '#common/im/ids.ts'
import {
  type Attachment,
  type Conversation,
  type FileAttachment,
  type MessageRef,
  MessageType,
  type OutgoingMessage,
  type SentMessage,
} from '#common/im/records.ts'
import type { MessageRow } from './store/database.ts'
import { type Message, SendingState } from './types.ts'

export function newMessage(account: string, createTime: number, fields: Partial<Message>): Message {
  return {
    messageClientId: newMessageId(),
    messageServerId: '',
    conversationId: '',
    conversationType: 1,
    senderId: account,
    receiverId: '',
    isSelf: true,
    createTime,
    messageType: MessageType.text,
    text: '',
    sendingState: SendingState.unknown,
    attachmentUploadState: SendingState.unknown,
    ...fields,
  }
}

/** Copies a value. Pages may pass MobX objects, which IndexedDB cannot store. */
export const copyPlain = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value))

export function plainMessage({ localFile, ...message }: Message): Message {
  return { ...copyPlain(message), ...(localFile ? { localFile } : {}) }
}

export function fileAttachment(file: Blob, name: string, more: Partial<FileAttachment> = {}): FileAttachment {
  const known = extensionOf(name)
  const ext = known || (/^[a-z]+\/(?:x-)?([a-z0-9]{1,8})(?:;|$)/.exec(file.type)?.[1] ?? '')
  return { url: '', name: known || !ext ? name : `${name}.${ext}`, ext, size: file.size, ...more }
}

export const isFile = (attachment: Attachment | undefined): attachment is FileAttachment => attachment !== undefined && 'url' in attachment

/** Converts a message of the service to the app's type. */
export function fromService(account: string, sent: SentMessage): Message {
  return {
    ...sent,
    conversationId: conversationIdFor(account, sent),
    isSelf: sent.senderId === account && !isAiReply(sent),
    sendingState: SendingState.succeeded,
    attachmentUploadState: isFile(sent.attachment) ? SendingState.succeeded : SendingState.unknown,
  }
}

/** Returns the fields that the sender decides. The service sets the others. */
export function forService(message: Message): OutgoingMessage {
  const { messageClientId, conversationType, receiverId, messageType, text, attachment, serverExtension, threadReply, messageConfig, forwardOf } =
    message
  return { messageClientId, conversationType, receiverId, messageType, text, attachment, serverExtension, threadReply, messageConfig, forwardOf }
}

/** True if the last message is queued or has failed. The service may not know such a conversation yet, so the device keeps it. */
export const hasUnsentLastMessage = ({ lastMessage }: Pick<Conversation, 'lastMessage'>): boolean =>
  lastMessage !== undefined && !lastMessage.messageServerId

/** Key of the message in the local database. A client id is only unique for its sender. */
export const keyOf = ({ senderId, messageClientId }: Pick<MessageRef, 'senderId' | 'messageClientId'>) => `${senderId}|${messageClientId}`

export function rowOf(message: Message): MessageRow {
  return { key: keyOf(message), conversationId: message.conversationId, order: -message.createTime, message }
}

export function refOf(message: MessageRef): MessageRef {
  const { senderId, receiverId, messageClientId, messageServerId, conversationType, createTime } = message
  return { senderId, receiverId, messageClientId, messageServerId, conversationType, createTime }
}
