import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import type { Message } from '#im/sdk/types.ts'
import type { InputModel } from './input-bar/input-model.ts'
import type { MessagePages } from './messages/message-pages.ts'
import type { Sender } from './messages/sending.ts'
import type { UnreadMessages } from './messages/unread-messages.ts'
import type { Receipts } from './receipts/receipts.ts'
import type { Selection } from './selection/selection.ts'

/** The open chat, for everything that is shown in it. All fields are observable. */
export interface ChatActions {
  /** With whom it is, how they are called here, and what I may do. */
  readonly session: ChatSession
  /** The stretch of its history that is before the reader. `pages.jumpTo` leads to any message. */
  readonly pages: MessagePages
  /** What has come since the person was here the last time. */
  readonly unread: UnreadMessages
  readonly sender: Sender
  /** What is being written, and the message that it answers. */
  readonly input: InputModel
  /** Several messages, while they are picked. */
  readonly selection: Selection
  readonly receipts: Receipts

  /** What can be done with a message; `row` is what shows it. */
  openMenu(message: Message, row: Element): void
}
