import { refusalText, type Sent, sendTo } from '#client/chat/messages/sending.ts'
import { preSendSensitiveCheck } from '#client/chat/messages/word-check.ts'
import { succeeded } from '#common/im/codes.ts'
import { requireNetwork } from '#im/away.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { failureText } from '#im/failure-text.ts'
import { im } from '#im/sdk/im.ts'
import { refOf } from '#im/sdk/messages.ts'
import type { Message } from '#im/sdk/types.ts'
import { log } from '#platform/log.ts'
import { language, texts } from '#ui/language.ts'
import { openOverlay } from '#ui/navigation.tsx'
import { showAppToast } from '#ui/toast.tsx'
import { type ChosenChat, chooseChats } from './choose-chats.tsx'
import { recordForwards } from './recent-forwards.ts'
import { SendToDialog } from './send-to-dialog.tsx'

const t = texts({
  single: [(name: string) => `[转发]${name}的会话记录`, name => `[Forward]${name} message`],
  oneByOne: [(name: string) => `[逐条转发]${name}的会话记录`, name => `[Forward One by One]${name}Chat History`],
  merged: [(name: string) => `[合并转发]${name}的会话记录`, name => `[Merged Forward]${name}Chat History`],
  impossible: ['这条消息转发不了', 'This message cannot be forwarded'],
  sent: ['转发好了', 'Forwarded'],
  notSent: ['转发不成功', 'Could not be forwarded'],
  notMerged: ['系统异常，转发失败', 'System Error，Forward Error'],
})

const mostChats = 9

/**
 * Lets the person choose chats, and sends copies of the messages there, with a word of their own behind them.
 * `from` is the name of the chat where they stand. True when they are on their way.
 */
export const forward = (messages: readonly Message[], from: string): Promise<boolean> => sendEach(messages, t.single(from))

/** For several that were picked. */
export const forwardOneByOne = (messages: readonly Message[], from: string): Promise<boolean> => sendEach(messages, t.oneByOne(from))

async function sendEach(messages: readonly Message[], what: string): Promise<boolean> {
  const copies = () => messages.flatMap(message => im.createForwardMessage(message) ?? [])
  if (copies().length === messages.length) return sendCopies(what, async () => copies)
  showAppToast(t.impossible)
  return false
}

/** The same with a single message in each chat, which holds all of them. */
export function forwardMerged(messages: readonly Message[], session: ChatSession): Promise<boolean> {
  const [first] = messages.toSorted((a, b) => a.createTime - b.createTime)
  return sendCopies(t.merged(session.title), async () => {
    const result = await im.call('mergeMessages', { messages: messages.map(refOf), language: language.current })
    const { data: history } = result
    if (history) return () => [im.createCustomMessage(first?.text ?? '', history)]
    log(`[Chat] createMergedMessage failed, code = ${result.code}, error = ${result.errorDetails}`)
    showAppToast(failureText(result, t.notMerged))
    return undefined
  })
}

/** `pack` answers what makes the messages for one chat; nothing when it has said why there are none. */
async function sendCopies(what: string, pack: () => Promise<(() => Message[]) | undefined>): Promise<boolean> {
  const chats = await chooseChats({ most: mostChats })
  if (!chats) return false
  const send = async (postScript: string) => {
    if (!requireNetwork() || !(await mayBeSent(postScript))) return false
    const copies = await pack()
    if (!copies) return false
    recordForwards(chats.map(({ conversationId }) => conversationId))
    const sent = await Promise.all(chats.map(chat => sendInto(chat, copies(), postScript)))
    void tellResult(sent.flat())
    return true
  }
  return (await openOverlay<boolean>('dialog', <SendToDialog chats={chats} what={what} send={send} />)) === true
}

/** Before anything goes out: a blocked word stays where it can be changed. */
const mayBeSent = async (text: string) => (await preSendSensitiveCheck(im.createTextMessage(text))) !== undefined

/** Answers what became of the copies. */
async function sendInto({ conversationId }: ChosenChat, copies: readonly Message[], postScript: string): Promise<Sent[]> {
  const sent: Sent[] = []
  for (const copy of copies) {
    const one = sendTo(conversationId, copy)
    await one.isListed
    sent.push(one)
  }
  if (postScript) await sendTo(conversationId, im.createTextMessage(postScript)).isListed
  return sent
}

async function tellResult(sent: readonly Sent[]): Promise<void> {
  const results = await Promise.all(sent.map(({ result }) => result))
  const [first] = results
  if (results.some(({ code }) => succeeded(code))) showAppToast(t.sent)
  else if (first) showAppToast(refusalText(first, t.notSent))
}
