import { readFileAddress } from '#common/files.ts'
import { mergedHistoryText } from '#common/im/message-texts.ts'
import { readInt, readList, readRecord, readText } from '#common/lenient.ts'
import { MERGED_HISTORY } from '#common/merged-histories.ts'
import { texts } from '#ui/language.ts'
import { customContent } from './custom-content.ts'
import type { Kind, KindFields } from './kind.ts'

const t = texts({ line: mergedHistoryText })

/** Reads a message that contains several forwarded ones, which are in the file at `url`. */
export function mergedHistoryOf(message: KindFields) {
  const { type, data } = customContent(message)
  if (type !== MERGED_HISTORY) return undefined
  const { sessionName, url, md5, depth, abstracts } = readRecord(data)
  return {
    sessionName: readText(sessionName),
    url: readFileAddress(url) ?? '',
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
