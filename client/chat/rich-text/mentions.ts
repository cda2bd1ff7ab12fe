import { parseLooseBool, readInt, readList, readRecord, readText } from '#common/lenient.ts'

/** Keyed by account id or `ALL_MEMBERS`. `text` is the "@" with the name, `segments` are its positions. `end` is inclusive. */
export type Mentions = Record<string, { text: string; segments: { start: number; end: number; broken: boolean }[] }>

/** Reads the mentions of a received message. Leaves out those without a text or a position. */
export function readMentions(value: unknown): Mentions {
  const mentions: Mentions = {}
  for (const [account, entry] of Object.entries(readRecord(value))) {
    const { text, segments } = readRecord(entry)
    const places = readList(segments, segment => {
      const { start, end, broken } = readRecord(segment)
      return { start: readInt(start, -1), end: readInt(end, -1), broken: parseLooseBool(broken) }
    }).filter(({ start, end }) => start >= 0 && end >= start)
    if (readText(text) && places.length > 0) mentions[account] = { text: readText(text), segments: places }
  }
  return mentions
}
