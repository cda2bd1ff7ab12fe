import { readOwnFile } from '#common/files.ts'
import { readInt, readList, readRecord, readText } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'
import { customContent } from './custom-content.ts'
import type { Kind, Said } from './kind.ts'

const t = texts({ line: ['[聊天记录]', '[Chat History]'] })

export const MERGED_HISTORY = 101

export interface MergedHistory {
  /** Of the chat where the messages stand. */
  sessionName: string
  /** The file with the messages; "" when it is none of ours. */
  url: string
  md5: string
  /** 1, and one more for each history in a history. */
  depth: number
  /** How it begins. */
  abstracts: { senderNick: string; content: string }[]
}

/** Messages that were forwarded as one. All of it may come from another app. */
export function mergedHistoryOf(message: Said): MergedHistory | undefined {
  const { type, data } = customContent(message)
  if (type !== MERGED_HISTORY) return undefined
  const { sessionName, url, md5, depth, abstracts } = readRecord(data)
  return {
    sessionName: readText(sessionName),
    url: readOwnFile(url) ?? '',
    md5: readText(md5),
    depth: readInt(depth, 1),
    abstracts: readList(abstracts, readRecord).map(({ senderNick, content }) => ({ senderNick: readText(senderNick), content: readText(content) })),
  }
}

export const mergedHistory: Kind = {
  type: `custom/${MERGED_HISTORY}`,
  fits: message => mergedHistoryOf(message) !== undefined,
  line: () => t.line,
  frame: 'none',
}
