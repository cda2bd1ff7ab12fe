import { withOwnBubble } from '#client/chat/bubble-styles/own-bubble-style.ts'
import { TITLED_TEXT } from '#client/chat/kinds/titled-text.ts'
import { hasReceipts } from '#client/chat/receipts/receipts.ts'
import type { Mentions } from '#client/chat/rich-text/mentions.ts'
import { ImCode, succeeded } from '#common/im/codes.ts'
import { readConversationId } from '#common/im/ids.ts'
import { imLimits } from '#common/im/limits.ts'
import { type ConversationId, MessageType, type PushConfig, TEAM } from '#common/im/records.ts'
import { chatCache } from '#im/chat-cache/chat-cache.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { im } from '#im/sdk/im.ts'
import { refOf } from '#im/sdk/messages.ts'
import type { Answerable, Im, ImResult, Message, SendParams } from '#im/sdk/types.ts'
import { log, logError } from '#platform/log.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'
import { keptBackText } from './kept-back.ts'
import type { MessagePages } from './message-pages.ts'
import { safetyNotice } from './safety-notice.ts'
import { mayBeSent } from './word-check.ts'

const t = texts({
  blocked: ['对方已将您拉黑，消息发送失败', 'Send failed, you are in the blacklist'],
  notSent: ['发送失败', 'Send failed'],
})

interface SendOptions {
  /** The message that this one answers. */
  replied?: Answerable
  pushConfig?: PushConfig
  /** Sent by the group-send assistant. */
  broadcast?: boolean
}

export interface Sent {
  /**
   * True as soon as the message is stored and shown: from then on it is not lost, whether it arrives or fails.
   * False when nothing was sent or listed: its writer gets it back.
   */
  isListed: Promise<boolean>
  /** What the service said; without a connection it waits for one. `refusalText` says it to the person. */
  result: Promise<ImResult<Message>>
}

/** The one way into a chat, whether it is open or not. */
export function sendTo(conversationId: ConversationId, message: Message, options: SendOptions = {}, service: Im = im): Sent {
  return new Delivery(service, conversationId).start(message, options)
}

/** Several keep their order. Answers once all are listed, with what the service says to each. */
export async function sendAllTo(conversationId: ConversationId, messages: readonly Message[], service: Im = im): Promise<readonly Sent['result'][]> {
  const delivery = new Delivery(service, conversationId)
  const results: Sent['result'][] = []
  for (const message of messages) {
    const { isListed, result } = delivery.start(message, {})
    await isListed
    results.push(result)
  }
  return results
}

/** Why a message did not arrive. The pre-send check has said so itself, and who signs out finds what waits when they come back. */
export function refusalText({ code, errorDetails }: ImResult<Message>, otherwise = t.notSent): string {
  if (code === ImCode.blockedWord || code === ImCode.signedOut) return ''
  if (code === ImCode.contentFilter) return keptBackText(errorDetails)
  if (code === ImCode.blockedByPeer) return t.blocked
  const isRefusal = code !== ImCode.localFailure && code !== ImCode.serverError && code !== ImCode.badArgument
  return (isRefusal && errorDetails) || otherwise
}

class Delivery {
  #hasReceipts: Promise<boolean> | undefined

  constructor(
    private readonly im: Im,
    private readonly conversationId: ConversationId,
  ) {}

  start(message: Message, options: SendOptions): Sent {
    let endWatch = () => {}
    const stored = new Promise<boolean>(resolve => {
      endWatch = this.im.on('onMessageStatus', told => told.message.messageClientId === message.messageClientId && resolve(true))
    })
    const result = this.send(message, options)
    const settled = result.then(({ code, data }) => succeeded(code) || data !== undefined)
    return { isListed: Promise.race([stored, settled]).finally(endWatch), result }
  }

  private async send(message: Message, { replied, ...options }: SendOptions): Promise<ImResult<Message>> {
    this.#hasReceipts ??= this.hasReceipts()
    const messageConfig = { readReceiptEnabled: await this.#hasReceipts, unreadEnabled: true, lastMessageUpdateEnabled: true }
    const params = { messageConfig, ...options }
    const stamped = withOwnBubble({ ...message, messageConfig })
    if (!mayBeSent(stamped)) return { code: ImCode.blockedWord }
    const result = await this.hand(stamped, replied, params)
    if (succeeded(result.code)) return result
    log(`[Chat] message ${message.messageClientId} was not sent: ${result.code} ${result.errorDetails ?? ''}`)
    if (result.data) await this.explain(result.data, result)
    else showAppToast(refusalText(result))
    return result
  }

  /** An open chat knows its team, and nobody waits there. */
  private async hasReceipts(): Promise<boolean> {
    const { type, target } = readConversationId(this.conversationId)
    if (type !== TEAM) return true
    const open = chatCache.find(this.conversationId)
    return hasReceipts(open ? open.team : (await this.im.call('getTeamInfo', { teamId: target })).data)
  }

  private async hand(message: Message, replied: Answerable | undefined, params: SendParams): Promise<ImResult<Message>> {
    try {
      return await (replied ? this.im.replyMessage(message, replied, params) : this.im.sendMessage(message, this.conversationId, params))
    } catch (error) {
      // The device has no room left to store it.
      logError('[Chat] message could not be stored', error)
      return { code: ImCode.localFailure }
    }
  }

  /** A refusal stands under the message as a tip; a missing network explains itself. */
  private async explain(refused: Message, result: ImResult<Message>): Promise<void> {
    const { code } = result
    if (code === ImCode.localFailure || code === ImCode.serverError || code === ImCode.signedOut) return
    if (code === ImCode.contentFilter && !safetyNotice.isOn()) return
    const tip = this.im.createTipsMessage(refusalText(result))
    tip.errorCode = code
    tip.threadReply = refOf(refused)
    tip.messageConfig = { unreadEnabled: false, lastMessageUpdateEnabled: false }
    // The message has the service's time by now, which this device knows only roughly.
    const time = Math.max(tip.createTime, refused.createTime + 1)
    await this.im.insertMessageToLocal(tip, this.conversationId, this.im.account, time)
  }
}

interface TextOptions {
  title?: string
  mentions?: Mentions
  replied?: Answerable
}

/** What an open chat sends, in the order in which it was sent. */
export class Sender {
  #before: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly im: Im,
    private readonly session: ChatSession,
    private readonly pages: MessagePages,
  ) {}

  sendText(text: string, { title, mentions = {}, replied }: TextOptions = {}): Promise<boolean> {
    const message = title ? this.createTitledText(title, text) : this.im.createTextMessage(text)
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

  /** Answers as `Sent.isListed`. Who sends looks at the newest messages from then on. */
  send(message: Message, options?: SendOptions): Promise<boolean> {
    return this.sendMade(async () => message, options)
  }

  /** For messages that take a moment to make, such as those with files: what is sent after them waits for its turn. */
  sendMade(make: () => Promise<Message | undefined>, options?: SendOptions): Promise<boolean> {
    const turn = this.#before.then(async () => {
      const message = await make()
      return message !== undefined && this.list(message, options)
    })
    this.#before = turn.catch(() => {})
    return turn
  }

  /** Both stand in the message's own text as well, in which the history is searched. */
  private createTitledText(title: string, body: string): Message {
    const text = [title, body].filter(Boolean).join('\n').slice(0, imLimits.textLength)
    return this.im.createCustomMessage(text, { type: TITLED_TEXT, data: { title, body } })
  }

  private async list(message: Message, options?: SendOptions): Promise<boolean> {
    const isListed = await sendTo(this.session.conversationId, message, options, this.im).isListed
    if (isListed && !this.pages.followLatest) void this.pages.showLatest()
    return isListed
  }
}
