import type { Selection } from '#client/chat/selection/selection.ts'
import type { ConversationId, ConversationType, MessageRef, Team } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'

/** What the input bar and the message rows may do with the open chat. All fields are observable. */
export interface ChatActions {
  readonly conversationId: ConversationId
  readonly type: ConversationType
  /** The peer's account, or the team. */
  readonly target: string
  /** Name of the peer or the team. */
  readonly title: string
  /** Once it is known; always missing in a chat of two. */
  readonly team: Team | undefined
  /** Name of a sender or member as this chat shows it: alias, else the name in the team, else the nickname. */
  nameOf(accountId: string): string
  /** Why nothing can be written here, such as a muted team. */
  readonly closedBecause: string | undefined
  /** The message that the next one answers. */
  readonly replyTarget: Message | undefined
  answer(message: Message | undefined): void
  /** Puts what a message said that I took back into the input bar, with the message that it answered. */
  writeAgain(revoked: Message): void
  /** A new value each time, for the input bar to fill in. */
  readonly rewritten: Written | undefined
  /** Names a member of the team in what is being written. */
  address(accountId: string): void
  /** A new value each time, as above. */
  readonly addressed: Addressed | undefined

  /** False when nothing was sent or listed: the input bar then puts everything back. */
  sendText(text: string, options?: { title?: string; mentions?: Mentions }): Promise<boolean>
  /** Pictures, videos or other files, each as a message of its own. */
  sendFiles(files: readonly File[]): Promise<void>
  resend(message: Message): Promise<void>
  /** Tells the peer that I am typing, or have stopped. */
  setTyping(typing: boolean): void

  /** Several messages, while they are picked. */
  readonly selection: Selection
  /** Long press on a message: copy, reply, delete, take back … */
  openMenu(message: Message): void
  openPicture(message: Message): void
  jumpTo(message: MessageRef): void
}

/** Somebody who is named in a message. */
export interface Addressed {
  account: string
  /** What stands behind the "@": everybody reads it, so it is no alias of mine. */
  name: string
}

/** What stands in the input bar. */
export interface Written {
  text: string
  title?: string
  mentions?: Mentions
}

/** By account, or `ALL_MEMBERS`: what is written, and where it stands in the text; the end is inclusive. */
export type Mentions = Record<string, { text: string; segments: { start: number; end: number; broken: boolean }[] }>
