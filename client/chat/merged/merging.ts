import { lineOf } from '#client/chat/kinds/kinds.ts'
import { MERGED_HISTORY, mergedHistoryOf } from '#client/chat/kinds/merged-history.ts'
import { TEAM } from '#common/im/records.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { people } from '#im/people/people.ts'
import { im } from '#im/sdk/im.ts'
import type { Message } from '#im/sdk/types.ts'
import { uploadFile } from '#net/uploads.ts'
import { digestOf, writeMerged } from './merged-file.ts'

const abstracts = 3
const abstractLength = 100

/** Puts the messages of a chat into a file, once for everybody who will get them. Answers what makes a message that leads to it. */
export async function mergeMessages(messages: readonly Message[], session: ChatSession): Promise<() => Message> {
  // Others read the names that everybody knows, not those that I gave.
  const nameOf = (accountId: string) => session.publicNameOf(accountId)
  const inOrder = messages.toSorted((a, b) => a.createTime - b.createTime)
  const file = writeMerged(
    inOrder.map(message => ({ message, sender: { name: nameOf(message.senderId), avatar: people.avatarOf(message.senderId) } })),
    im,
  )
  const { url } = await uploadFile(new Blob([file]), { scene: 'message', name: `multiForward${Date.now()}.txt` })
  const data = {
    sessionId: session.target,
    sessionName: session.type === TEAM ? session.title : nameOf(session.target),
    url,
    md5: digestOf(file),
    depth: 1 + Math.max(0, ...inOrder.map(message => mergedHistoryOf(message)?.depth ?? 0)),
    abstracts: inOrder.slice(0, abstracts).map(message => ({
      senderNick: nameOf(message.senderId),
      content: lineOf(message).slice(0, abstractLength),
      userAccId: message.senderId,
    })),
  }
  return () => im.createCustomMessage(inOrder[0]?.text ?? '', { type: MERGED_HISTORY, data })
}
