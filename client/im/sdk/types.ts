import type { ImArgs, ImData, ImEvents, ImOperation, MessagePageQuery, MessageSearch } from '#common/im/operations.ts'
import type { Conversation, ConversationId, MessageRef, OutgoingMessage, SentMessage } from '#common/im/records.ts'

/** 0 and 200 mean success (`succeeded`), -1 a failure on this device, such as a missing connection. */
export interface ImResult<Data = void> {
  code: number
  data?: Data
  errorDetails?: string
}

export const SendingState = { unknown: 0, succeeded: 1, failed: 2, sending: 3 } as const
export type SendingState = (typeof SendingState)[keyof typeof SendingState]

/** A message as this device knows it. */
export interface Message extends SentMessage {
  conversationId: ConversationId
  /** Said by this account itself; what a model answers in its name is not. */
  isSelf: boolean
  sendingState: SendingState
  attachmentUploadState: SendingState
  /** JSON text that stays on this device. */
  localExtension?: string
  /** The picked file, until it is uploaded: what the bubble shows meanwhile. */
  localFile?: Blob
  /** The message that this new one forwards. */
  forwardOf?: MessageRef
}

/** What is known of a message that another one answers. */
export type Answerable = MessageRef & Pick<Message, 'conversationId' | 'aiConfig'>

export type SendParams = Pick<OutgoingMessage, 'messageConfig' | 'pushConfig' | 'broadcast' | 'forwardOf'>

/**
 * none: nobody is signed in. connecting: the network is away or coming; what is stored is shown meanwhile.
 * logined: connected, and everything missed has arrived.
 */
export type LoginStatus = 'none' | 'connecting' | 'logined'

/**
 * The service's events with messages as this device knows them, and those that the device makes itself.
 * `onConversationChanged` also follows every message that was received or sent, with the conversation's new
 * last message, order and unread count.
 */
export interface ClientEvents extends Omit<ImEvents, 'onReceiveMessages' | 'onMessageModified'> {
  onReceiveMessages: { messages: Message[] }
  /** Also brings the placeholder of a revoked message, which keeps its ids and its place (see `revokeAccountId`). */
  onMessageModified: { message: Message }
  onLoginStatus: { status: LoginStatus }
  /** The service no longer accepts the token: the session has ended, nothing reconnects. */
  onLoginRefused: { code: number; errorDetails?: string }
  /** An own message is new or changed its sending or upload state; also what another tab does, and local tips. */
  onMessageStatus: { message: Message }
  onUploadProgress: { messageClientId: string; fraction: number }
}

/**
 * The way to the chat service. It keeps one socket alive, stores messages and conversations on
 * the device, sends what was written without a network as soon as there is one, and hands over
 * what was missed, in order, before anything new.
 */
export interface Im {
  /** The signed-in account, "" when there is none. */
  readonly account: string
  /** Observable. */
  readonly status: LoginStatus
  /** Comes before everything else, and may be called again. */
  init(): Promise<ImResult>
  /**
   * Succeeds at once when this account was signed in here before: the connection follows. Should the service
   * refuse it then, `onLoginRefused` tells.
   */
  login(accountId: string, imToken: string): Promise<ImResult>
  logout(): Promise<ImResult>
  /**
   * Everything that is simply asked of the service. Questions wait for the connection as long as a reply may take,
   * changes for a second; without any network both fail at once. `failureText` says so to the person.
   */
  call<Op extends ImOperation>(op: Op, ...args: ImArgs<Op> extends undefined ? [] : [ImArgs<Op>]): Promise<ImResult<ImData<Op>>>
  /** Returns the function that ends it. A listener that throws stops no other. */
  on<Event extends keyof ClientEvents>(event: Event, listener: (data: ClientEvents[Event]) => void): () => void
  /** Several events with one end: `follow({ onTeamJoined: keep, onTeamLeft: drop })`. */
  follow(listeners: { [Event in keyof ClientEvents]?: (data: ClientEvents[Event]) => void }): () => void

  /** The list as this device knows it, before the service has answered; stuck ones first, then the newest. */
  getStoredConversations(): Promise<Conversation[]>

  createTextMessage(text: string): Message
  createImageMessage(file: Blob, name: string, width: number, height: number): Message
  createVideoMessage(file: Blob, name: string, duration: number, width: number, height: number): Message
  createAudioMessage(file: Blob, duration: number): Message
  createFileMessage(file: Blob, name: string): Message
  createCustomMessage(text: string, attachment: { type: number | string; data?: unknown }): Message
  createTipsMessage(text: string): Message
  /** `undefined` when this kind cannot be forwarded. */
  createForwardMessage(message: Message): Message | undefined

  /**
   * Stores the message as sending and tells `onMessageStatus`, before anything else. Answers when the
   * service has stored it, has refused it, or sending was given up; sending the same message again is safe.
   */
  sendMessage(message: Message, conversationId: ConversationId, params?: SendParams): Promise<ImResult<Message>>
  replyMessage(message: Message, replied: Answerable, params?: SendParams): Promise<ImResult<Message>>
  /** The placeholder that stays keeps `localExtension`, such as the text for writing it again. */
  revokeMessage(message: Message, localExtension?: string): Promise<ImResult>
  deleteMessages(messages: Message[]): Promise<ImResult>
  /** A tip or placeholder that only this device shows; it stays in the history. */
  insertMessageToLocal(message: Message, conversationId: ConversationId, senderId: string, createTime: number): Promise<ImResult<Message>>
  updateLocalExtension(message: Message, localExtension: string): Promise<ImResult<Message>>
  /**
   * Messages from this device's database if it has the whole page, else from the service. Oldest first. If the service is slow
   * or unreachable, the page may have gaps, and the service's reply follows as `late`.
   */
  getMessagePage(query: MessagePageQuery): Promise<ImResult<Message[]> & { late?: Promise<ImResult<Message[]>> }>
  /** As the operation of this name; without a connection, among the messages that the device has. */
  searchMessages(search: MessageSearch): Promise<ImResult<Message[]>>
  /** Missing ones are left out. */
  getMessagesByRefs(refs: MessageRef[]): Promise<ImResult<Message[]>>
  /** One line of JSON, lossless for every kind. */
  messageSerialization(message: Message): string
  messageDeserialization(text: string): Message | undefined
}
