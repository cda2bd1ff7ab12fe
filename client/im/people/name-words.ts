import { ReplyCode } from '#common/reply.ts'
import { compileLexicon, matchName } from '#common/sensitive-words.ts'
import { ask } from '#net/backend.ts'

/** The word for which the service would refuse a name. Without an answer nobody is held up: the service looks again. */
export async function findBannedNameWord(name: string): Promise<string | undefined> {
  words ??= fetchWords()
  const known = await words
  if (known) return matchName(known.nameWords, known.lexicon, name)
  words = undefined
  return undefined
}

let words: ReturnType<typeof fetchWords> | undefined

async function fetchWords() {
  const [names, rules] = await Promise.all([ask('GET /api/common/nickname-keywords'), ask('GET /api/common/sensitive-words')])
  if (names.code !== ReplyCode.ok || rules.code !== ReplyCode.ok) return undefined
  return { nameWords: names.data ?? [], lexicon: compileLexicon(rules.data ?? []) }
}
