import type { ChatActions } from '#client/chat/chat-actions.ts'
import type { MessageType, SentMessage } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'

/** The fields that determine the kind of a message. Another app may have sent it, so their values can be anything. */
export type KindFields = Pick<SentMessage, 'messageType' | 'text' | 'attachment' | 'serverExtension' | 'revokeAccountId' | 'aiConfig'> &
  Pick<Message, 'localExtension'>

/** Everything special about one kind of message, except for its view, which is in `views.ts`. */
export interface Kind {
  /** The message's type. For custom messages, "custom/" and the type in their content. */
  type?: MessageType | `custom/${string | number}`
  /** A further check of messages with this type, or of all messages if there is no `type`. */
  fits?(message: KindFields): boolean
  /** Describes the message in one line, for lists, replies and notifications. */
  line(message: KindFields): string
  /** Missing if there is nothing to copy. */
  copyText?(message: KindFields): string
  /**
   * The frame around the message: by default, the sender's bubble. "quiet" is a plain grey box. "middle" centres the message,
   * and hides the sender.
   */
  frame?: 'quiet' | 'none' | 'middle'
}

/** Props of the components in `views.ts`. */
export interface ViewProps {
  message: Message
  /** The open chat. Missing where single messages are listed. */
  chat?: ChatActions
  /** Outside a chat, the messages whose pictures the picture viewer shows, too. */
  shownWith?: readonly Message[]
}
