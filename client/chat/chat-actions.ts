import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import type { Message } from '#im/sdk/types.ts'
import type { InputModel } from './input-bar/input-model.ts'
import type { MessagePages } from './messages/message-pages.ts'
import type { Sender } from './messages/sending.ts'
import type { UnreadMessages } from './messages/unread-messages.ts'
import type { Receipts } from './receipts/receipts.ts'
import type { Selection } from './selection/selection.ts'

/** An open chat, as the parts of its page use it. All fields are observable. */
export interface ChatActions {
  /** The peer or the team, the names shown in this chat, and the user's rights. */
  readonly session: ChatSession
  /** The loaded part of the history. `pages.jumpTo` scrolls to any message. */
  readonly pages: MessagePages
  /** The messages that arrived since the user's last visit. */
  readonly unread: UnreadMessages
  readonly sender: Sender
  /** The draft, and the message that it replies to. */
  readonly input: InputModel
  /** Messages selected to be forwarded or deleted together. */
  readonly selection: Selection
  readonly receipts: Receipts

  /** Opens the menu of a message beside `row`, the element that shows it. */
  openMenu(message: Message, row: Element): void
}
