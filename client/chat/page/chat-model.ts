import { makeAutoObservable, observableRef, reaction } from 'mobx'
import { quotedMessages } from '#client/chat/bubbles/quoted-messages.ts'
import { stateName } from '#client/chat/messages/message-list.ts'
import { MessagePages } from '#client/chat/messages/message-pages.ts'
import { messageOfFile } from '#client/chat/messages/picked-files.ts'
import { findPictures, picturesOf } from '#client/chat/messages/pictures.ts'
import { revokedExtension, rewritable } from '#client/chat/messages/revoked.ts'
import { Sender } from '#client/chat/messages/sending.ts'
import { TITLED_TEXT } from '#client/chat/messages/titled-text.ts'
import { Receipts } from '#client/chat/receipts/receipts.ts'
import { Selection } from '#client/chat/selection/selection.ts'
import { openPictures } from '#client/media/viewer/viewer.tsx'
import { type TeamLoss, teamLossIn } from '#client/teams/notifications/team-loss.ts'
import { ImCode, succeeded } from '#common/im/codes.ts'
import { sameMessage } from '#common/im/ids.ts'
import { type ConversationId, type ConversationType, MemberRole, type MessageRef, P2P, type PushConfig, TEAM, type Team } from '#common/im/records.ts'
import { chatCache } from '#im/chat-cache/chat-cache.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { conversationList } from '#im/conversations/conversation-list.ts'
import { imTexts } from '#im/failure-text.ts'
import { people } from '#im/people/people.ts'
import { presence } from '#im/presence/presence.ts'
import { im } from '#im/sdk/im.ts'
import { type Im, type Message, SendingState } from '#im/sdk/types.ts'
import { log } from '#platform/log.ts'
import { showAppToast } from '#ui/toast.tsx'
import type { Addressed, ChatActions, Mentions, Written } from './chat-actions.ts'
import { t } from './chat-texts.ts'
import { Typing } from './typing.ts'

/** Larger teams do not count who has read a message. */
const receiptsBelowMembers = 100
const markedFor = 1600

/** One open chat: what its page shows, and everything that can be done in it. */
export class ChatModel implements ChatActions {
  readonly type: ConversationType
  readonly target: string
  readonly session: ChatSession
  readonly pages: MessagePages
  readonly receipts: Receipts
  readonly typing: Typing
  readonly selection = new Selection()
  private readonly sender: Sender
  replyTarget: Message | undefined
  rewritten: Written | undefined
  addressed: Addressed | undefined
  /** The message whose menu is open. */
  menuOf: Message | undefined
  /** The message that the list shall show next; there it is marked for a moment. */
  destination: string | undefined
  marked: string | undefined
  /** Set when the team is gone while its chat is open. */
  loss: TeamLoss | undefined
  /** The page is before somebody's eyes, and these messages with it. */
  isWatched = false
  inView: readonly Message[] = []
  private readonly ends: (() => void)[] = []

  constructor(
    readonly conversationId: ConversationId,
    anchorTime?: number,
    private readonly service: Im = im,
  ) {
    this.session = chatCache.hold(conversationId, service)
    this.type = this.session.type || P2P
    this.target = this.session.target
    this.pages = new MessagePages(service, conversationId, this.tag)
    this.sender = new Sender(service, conversationId, this.pages)
    this.receipts = new Receipts(service, conversationId)
    this.typing = new Typing(this.target, typing => this.tellTyping(typing))
    makeAutoObservable<ChatModel, 'service' | 'ends' | 'sender'>(this, {
      session: false,
      pages: false,
      receipts: false,
      typing: false,
      selection: false,
      sender: false,
      replyTarget: observableRef,
      rewritten: observableRef,
      addressed: observableRef,
      menuOf: observableRef,
      inView: observableRef,
      service: false,
      ends: false,
      nameOf: false,
      readShare: false,
    })
    this.listen()
    void this.open(anchorTime)
    if (this.type === P2P) {
      void this.receipts.load()
      void presence.watch([this.target])
    }
  }

  get title(): string {
    // Without a network, the list of conversations knows the name.
    const name = this.type === TEAM ? this.team?.name : people.user(this.target) && this.nameOf(this.target)
    return name ?? (conversationList.rows.get(this.conversationId)?.name || this.target)
  }

  get team(): Team | undefined {
    return this.session.team
  }

  get closedBecause(): string | undefined {
    const { team } = this
    const { me } = this.session
    if (!team) return undefined
    if (!team.isTeamEffective) return t.teamBanned
    const mutesMe = team.chatBannedMode === 2 || (team.chatBannedMode === 1 && me?.memberRole === MemberRole.normal)
    return mutesMe || me?.chatBanned ? t.muted : undefined
  }

  private get tellsReaders(): boolean {
    return this.type === P2P || (this.team?.memberCount ?? 0) < receiptsBelowMembers
  }

  nameOf(accountId: string): string {
    return this.session.nameOf(accountId)
  }

  answer(message: Message | undefined): void {
    this.replyTarget = message
  }

  writeAgain(revoked: Message): void {
    const written = rewritable(revoked)
    if (!written) return
    this.rewritten = written
    const { replyMsgId } = written
    const quoted = quotedMessages.found.get(replyMsgId)
    this.answer(this.pages.find(replyMsgId) ?? (quoted === 'gone' ? undefined : quoted))
  }

  address(accountId: string): void {
    if (this.type === TEAM && !this.closedBecause) this.addressed = { account: accountId, name: this.session.publicNameOf(accountId) }
  }

  async sendText(text: string, { title, mentions = {} }: { title?: string; mentions?: Mentions } = {}): Promise<boolean> {
    const message = title
      ? this.service.createCustomMessage(title, { type: TITLED_TEXT, data: { title, body: text } })
      : this.service.createTextMessage(text)
    const named = Object.keys(mentions)
    if (named.length > 0) message.serverExtension = JSON.stringify({ yxAitMsg: mentions })
    const force = this.type === TEAM && named.length > 0 ? { forcePush: true, forcePushContent: title } : {}
    return this.send(message, this.replyTarget, { pushContent: title ?? '', forcePushAccountIds: named, ...force })
  }

  async sendFiles(files: readonly File[]): Promise<void> {
    for (const file of files) {
      const message = await messageOfFile(file, this.service)
      if (typeof message === 'string') showAppToast(message)
      else await this.send(message)
    }
  }

  async resend(message: Message): Promise<void> {
    await this.sender.sendAgain(message, { readReceiptEnabled: this.tellsReaders })
  }

  setTyping(typing: boolean): void {
    if (this.type === P2P) this.typing.set(typing)
  }

  openMenu(message: Message | undefined): void {
    this.menuOf = message
  }

  async openPicture(message: Message): Promise<void> {
    const earlier = this.service.status === 'logined' ? await findPictures(this.service, this.conversationId) : []
    const { pictures, index, release } = picturesOf([...earlier, ...this.pages.list.messages], message)
    void openPictures(pictures, index).finally(release)
  }

  readShare(message: Message): number | undefined {
    return this.tellsReaders ? this.receipts.readShare(message) : undefined
  }

  async jumpTo(ref: MessageRef): Promise<void> {
    if (!this.pages.list.find(ref.messageClientId)) {
      const { data = [] } = await this.service.getMessagesByRefs([ref])
      const [message] = data
      if (!message) return showAppToast(t.gone)
      await this.pages.open(message.createTime)
    }
    this.goTo(ref.messageClientId)
  }

  async revoke(message: Message): Promise<void> {
    if (this.service.status !== 'logined') return showAppToast(imTexts.noNetwork)
    const { code } = await this.service.revokeMessage(message, revokedExtension(message, true))
    if (!succeeded(code)) showAppToast(code === ImCode.revokeTooLate ? t.revokeTooLate : t.revokeFailed)
  }

  /** False when they stay, because the service cannot be told. */
  async remove(messages: Message[]): Promise<boolean> {
    // What it never had is gone without it.
    const canTell = this.service.status === 'logined' || messages.every(message => !message.messageServerId)
    const isGone = canTell && succeeded((await this.service.deleteMessages(messages)).code)
    if (!isGone) showAppToast(imTexts.noNetwork)
    return isGone
  }

  /** The list has come to the message. */
  arrived(): void {
    const { destination } = this
    this.marked = destination
    this.destination = undefined
    setTimeout(() => this.unmark(destination), markedFor)
  }

  setWatched(watched: boolean): void {
    this.isWatched = watched
  }

  setInView(messages: readonly Message[]): void {
    this.inView = messages
  }

  dispose(): void {
    for (const end of this.ends.splice(0)) end()
    this.typing.dispose()
    chatCache.lookAway(this.conversationId, this.service)
    chatCache.release(this.session)
  }

  private async open(anchorTime?: number): Promise<void> {
    await this.pages.open(anchorTime)
    const { messages } = this.pages.list
    // Newest first: the last one that is not older.
    const anchor = anchorTime === undefined ? undefined : (messages.findLast(message => message.createTime >= anchorTime) ?? messages[0])
    if (anchor) this.goTo(anchor.messageClientId)
  }

  private unmark(messageClientId: string | undefined): void {
    if (this.marked === messageClientId) this.marked = undefined
  }

  private goTo(messageClientId: string): void {
    this.destination = messageClientId
  }

  private async send(message: Message, replied?: Message, pushConfig?: PushConfig): Promise<boolean> {
    const isListed = await this.sender.send(message, { replied, readReceiptEnabled: this.tellsReaders, pushConfig })
    if (isListed && replied && this.replyTarget === replied) this.answer(undefined)
    return isListed
  }

  private tellTyping(typing: boolean): void {
    if (this.service.status === 'logined') void this.service.call('sendCustomNotification', { conversationId: this.conversationId, typing })
  }

  private listen(): void {
    const { service, pages, receipts } = this
    const isHere = (message: Message) => message.conversationId === this.conversationId
    this.ends.push(
      service.on('onReceiveMessages', ({ messages }) => this.receive(messages)),
      service.on('onMessageStatus', ({ message }) => isHere(message) && pages.update(message)),
      service.on('onMessageModified', ({ message }) => {
        if (isHere(message)) pages.updateKnown(message)
        if (message.revokeAccountId) this.selection.drop([message])
      }),
      service.on('onMessagesDeleted', ({ refs }) => {
        pages.remove(message => refs.some(ref => sameMessage(ref, message)))
        this.selection.drop(refs)
      }),
      service.on('onConversationChanged', ({ conversations }) => {
        const clearedUpTo = conversations.find(({ conversationId }) => conversationId === this.conversationId)?.clearedUpTo ?? 0
        pages.remove(message => message.createTime <= clearedUpTo && message.sendingState !== SendingState.sending)
      }),
      service.on('onP2PReceipts', data => receipts.peerHasRead(data.receipts)),
      service.on('onTeamReceipts', data => receipts.teamHasRead(data.receipts)),
      service.on('onCustomNotifications', ({ notifications }) => {
        for (const notification of notifications) this.typing.received(notification)
      }),
      service.on('onDataSync', () => void pages.refresh()),
      reaction(
        () => (this.isWatched ? service.status : 'away'),
        status => {
          if (status === 'logined') chatCache.watch(this.conversationId, service)
          else if (status === 'away') chatCache.lookAway(this.conversationId, service)
        },
      ),
      reaction(
        () => (this.isWatched && this.tellsReaders && service.status === 'logined' ? this.inView : []),
        messages => void receipts.haveSeen(messages),
      ),
    )
  }

  private receive(messages: readonly Message[]): void {
    if (messages[0]?.conversationId !== this.conversationId) return
    log(`${this.tag} [RCV] onReceiveMessages: count=${messages.length}`)
    for (const message of messages) {
      const { messageClientId, messageServerId, messageType, isSelf, attachmentUploadState } = message
      log(
        `${this.tag} [RCV_DETAIL] clientId=${messageClientId}, serverId=${messageServerId}, state=${stateName(message)}, ` +
          `type=${messageType}, self=${isSelf}, attachState=${attachmentUploadState}`,
      )
    }
    if (messages.some(({ isSelf }) => !isSelf)) this.typing.show(false)
    this.loss ??= teamLossIn(messages, this.service.account)
    this.pages.receive(messages)
  }

  private get tag(): string {
    return `[ChatViewModel ${this.target}]`
  }
}
