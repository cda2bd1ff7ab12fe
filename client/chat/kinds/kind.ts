import type { ChatActions } from '#client/chat/chat-actions.ts'
import type { MessageType, SentMessage } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'

/** What a kind is told by. All of it may come from another app. */
export type Said = Pick<SentMessage, 'messageType' | 'text' | 'attachment' | 'serverExtension' | 'revokeAccountId' | 'aiConfig'> &
  Pick<Message, 'localExtension'>

/** One kind of message: everything special about it but how it is drawn, which `views.ts` knows. */
export interface Kind {
  /** The message's type, or "custom/" and the type that the content of a custom message names. */
  type?: MessageType | `custom/${string | number}`
  /** What else tells it; for a kind without a type, all that does. */
  fits?(message: Said): boolean
  /** In lists, replies and notifications. */
  line(message: Said): string
  /** Only where there is something to copy. */
  copyText?(message: Said): string
  /** Around what is drawn: the sender's bubble, unless it says otherwise. In the middle there is no sender either. */
  frame?: 'quiet' | 'none' | 'middle'
}

/** What draws a message of a kind gets this. */
export interface ViewProps {
  message: Message
  /** The open chat; none in lists of single messages. */
  chat?: ChatActions
  /** Outside a chat, what is read together with it. */
  among?: readonly Message[]
}
