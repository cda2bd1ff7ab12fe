import { TITLED_TEXT } from '#client/chat/kinds/titled-text.ts'
import type { Receipts } from '#client/chat/receipts/receipts.ts'
import type { Mentions } from '#client/chat/rich-text/mentions.ts'
import { ImCode, succeeded } from '#common/im/codes.ts'
import { type ConversationId, MessageType, type PushConfig, TEAM } from '#common/im/records.ts'
import { readJsonRecord } from '#common/lenient.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { people } from '#im/people/people.ts'
import { refOf } from '#im/sdk/messages.ts'
import type { Im, ImResult, Message, SendParams } from '#im/sdk/types.ts'
import { log, logError } from '#platform/log.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'
import { keptBackText } from './kept-back.ts'
import type { MessagePages } from './message-pages.ts'

const t = texts({
  blocked: ['对方已将您拉黑，消息发送失败', 'Send failed, you are in the blacklist'],
  notSent: ['发送失败', 'Send failed'],
})

type PreSendHook = (message: Message, conversationId: ConversationId, params: SendParams) => Promise<Message | undefined>

/** Sees each message before it goes out, and may change it or, with `undefined`, keep it back. */
export const outgoing: { preSendHook: PreSendHook | undefined } = { preSendHook: undefined }

/** The sender's look travels with the message. Their other marks are the service's to write. */
function stampSenderFields(message: Message): Message {
  const { bubbleStyle } = readJsonRecord(people.user(message.senderId)?.serverExtension)
  if (typeof bubbleStyle !== 'string' || !bubbleStyle) return message
  return { ...message, serverExtension: JSON.stringify({ ...readJsonRecord(message.serverExtension), senderBubble: bubbleStyle }) }
}

interface SendOptions {
  /** The message that this one answers. */
  replied?: Message
  pushConfig?: PushConfig
}

interface TextOptions {
  title?: string
  mentions?: Mentions
  replied?: Message
}

/** The one way out of a chat. */
export class Sender {
  constructor(
    private readonly im: Im,
    private readonly session: ChatSession,
    private readonly pages: MessagePages,
    private readonly receipts: Receipts,
  ) {}

  sendText(text: string, { title, mentions = {}, replied }: TextOptions = {}): Promise<boolean> {
    const message = title ? this.im.createCustomMessage(title, { type: TITLED_TEXT, data: { title, body: text } }) : this.im.createTextMessage(text)
    const named = Object.keys(mentions)
    if (named.length > 0) message.serverExtension = JSON.stringify({ yxAitMsg: mentions })
    const force = this.session.type === TEAM && named.length > 0 ? { forcePush: true, forcePushContent: title } : {}
    return this.send(message, { replied, pushConfig: { pushContent: title ?? '', forcePushAccountIds: named, ...force } })
  }

  /** What was said about its failure goes before another try. */
  async sendAgain(message: Message): Promise<boolean> {
    const explains = ({ messageType, threadReply }: Message) =>
      messageType === MessageType.tip && threadReply?.messageClientId === message.messageClientId
    const tips = this.pages.list.messages.filter(explains)
    if (tips.length > 0) await this.im.deleteMessages(tips)
    return this.send(message)
  }

  /**
   * True as soon as the message is stored and shown: from then on it is not lost, whether it arrives or fails.
   * False when nothing was sent or listed: its writer gets it back.
   */
  async send(message: Message, { replied, pushConfig }: SendOptions = {}): Promise<boolean> {
    const messageConfig = { readReceiptEnabled: this.receipts.areOn, unreadEnabled: true, lastMessageUpdateEnabled: true }
    const params = { messageConfig, pushConfig }
    const stamped = stampSenderFields({ ...message, messageConfig })
    const checked = outgoing.preSendHook ? await outgoing.preSendHook(stamped, this.session.conversationId, params) : stamped
    if (!checked) return false
    if (!this.pages.followLatest) await this.pages.showLatest()
    let endWatch = () => {}
    const stored = new Promise<boolean>(resolve => {
      endWatch = this.im.on('onMessageStatus', told => told.message.messageClientId === message.messageClientId && resolve(true))
    })
    const isStored = await Promise.race([stored, this.deliver(checked, replied, params)])
    endWatch()
    return isStored
  }

  /** Answers whether the message stands in the chat, sent or not. */
  private async deliver(message: Message, replied: Message | undefined, params: SendParams): Promise<boolean> {
    const { code, data, errorDetails } = await this.hand(message, replied, params)
    if (succeeded(code)) return true
    log(`[Chat] message ${message.messageClientId} was not sent: ${code} ${errorDetails ?? ''}`)
    if (data) await this.explain(data, code, errorDetails)
    else showAppToast(t.notSent)
    return data !== undefined
  }

  private async hand(message: Message, replied: Message | undefined, params: SendParams): Promise<ImResult<Message>> {
    try {
      return await (replied ? this.im.replyMessage(message, replied, params) : this.im.sendMessage(message, this.session.conversationId, params))
    } catch (error) {
      // The device has no room left to store it.
      logError('[Chat] message could not be stored', error)
      return { code: ImCode.localFailure }
    }
  }

  /** A refusal stands under the message as a tip; a missing network explains itself. */
  private async explain(refused: Message, code: number, errorDetails?: string): Promise<void> {
    if (code === ImCode.localFailure || code === ImCode.serverError) return
    const reason = code === ImCode.contentFilter ? keptBackText(errorDetails) : code === ImCode.blockedByPeer ? t.blocked : t.notSent
    const tip = this.im.createTipsMessage(reason)
    tip.errorCode = code
    tip.threadReply = refOf(refused)
    tip.messageConfig = { unreadEnabled: false, lastMessageUpdateEnabled: false }
    await this.im.insertMessageToLocal(tip, this.session.conversationId, this.im.account, tip.createTime)
  }
}
