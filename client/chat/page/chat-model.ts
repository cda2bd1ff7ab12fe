import { makeAutoObservable, observableRef, reaction } from 'mobx'
import type { ChatActions } from '#client/chat/chat-actions.ts'
import { InputModel } from '#client/chat/input-bar/input-model.ts'
import { Typing } from '#client/chat/input-bar/typing.ts'
import { MessagePages } from '#client/chat/messages/message-pages.ts'
import { Sender } from '#client/chat/messages/sending.ts'
import { UnreadMessages } from '#client/chat/messages/unread-messages.ts'
import { Receipts } from '#client/chat/receipts/receipts.ts'
import { Selection } from '#client/chat/selection/selection.ts'
import { type ConversationId, P2P } from '#common/im/records.ts'
import { chatCache } from '#im/chat-cache/chat-cache.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { conversationList } from '#im/conversations/conversation-list.ts'
import { presence } from '#im/presence/presence.ts'
import { im } from '#im/sdk/im.ts'
import type { Im, Message } from '#im/sdk/types.ts'

/** The parts of an open chat that several features share. A part that only one feature needs belongs to that feature. */
export class ChatModel implements ChatActions {
  readonly session: ChatSession
  readonly pages: MessagePages
  readonly unread: UnreadMessages
  readonly receipts: Receipts
  readonly sender: Sender
  readonly typing: Typing
  readonly input: InputModel
  readonly selection = new Selection()
  /** The message whose menu is open, and the element that shows it. */
  menuOf: { message: Message; row: Element } | undefined
  /** False while another page covers the chat, or the app is in the background. */
  isOnScreen = false
  inView: readonly Message[] = []
  readonly #im
  readonly #stopFunctions: (() => void)[]

  constructor(conversationId: ConversationId, anchorTime?: number, service: Im = im) {
    this.#im = service
    this.session = chatCache.hold(conversationId, service)
    this.pages = new MessagePages(service, conversationId, `[ChatViewModel ${this.session.target}]`)
    this.unread = new UnreadMessages(this.pages)
    this.receipts = new Receipts(service, this.session)
    this.sender = new Sender(service, this.session, this.pages)
    this.typing = new Typing(service, this.session)
    this.input = new InputModel(this.session, this.sender, this.typing)
    makeAutoObservable(this, { menuOf: observableRef, inView: observableRef })
    this.#stopFunctions = [
      this.pages.follow(),
      this.unread.follow(() => (this.isOnScreen ? { conversation: conversationList.rows.get(conversationId), inView: this.inView } : undefined)),
      this.receipts.follow(() => (this.isOnScreen ? this.inView : [])),
      this.typing.follow(),
      this.selection.follow(service),
      reaction(
        () => this.session.scrollTarget,
        message => {
          if (!message) return
          this.session.setScrollTarget(undefined)
          void this.pages.jumpTo(message)
        },
        { fireImmediately: true },
      ),
      reaction(
        () => this.menuOf !== undefined || this.selection.isOpen,
        isHeld => this.pages.setFrozen(isHeld),
      ),
      reaction(
        () => (this.isOnScreen ? service.status : 'away'),
        status => {
          if (status === 'logined') chatCache.setChatOnScreen(conversationId, service)
          else if (status === 'away') chatCache.clearChatOnScreen(conversationId, service)
        },
      ),
    ]
    void this.pages.open(anchorTime)
    if (this.session.type === P2P) void presence.watch([this.session.target])
  }

  openMenu(message: Message, row: Element): void {
    this.menuOf = { message, row }
  }

  closeMenu(): void {
    this.menuOf = undefined
  }

  setWatched(watched: boolean): void {
    this.isOnScreen = watched
  }

  setInView(messages: readonly Message[]): void {
    this.inView = messages
  }

  dispose(): void {
    for (const end of this.#stopFunctions) end()
    this.input.dispose()
    chatCache.clearChatOnScreen(this.session.conversationId, this.#im)
    chatCache.release(this.session)
  }
}
