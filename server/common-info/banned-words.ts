import { readFileSync } from 'node:fs'
import { compileLexicon, matchLexicon, type SensitiveCategory, type SensitiveRule, visible } from '#common/sensitive-words.ts'

interface Words {
  categories: SensitiveCategory[]
  lexicon: SensitiveRule[]
  nicknames: string[]
  /** The app marks messages with these words; they are sent all the same. */
  closelyChecked: string[]
}

export const words: Words = JSON.parse(readFileSync(new URL('./words.json', import.meta.url), 'utf8'))
const lexicon = compileLexicon(words.lexicon)

/** The word for which a text is refused: in messages, posts, comments and whatever else people write. */
export function findBannedWord(text: string): string | undefined {
  const rule = matchLexicon(lexicon, text)
  return rule?.block ? rule.word : undefined
}

/** How the app calls newcomers, and teams after them. */
const newcomer = /Tovrel友/g

/** Names also may not pretend to be somebody official. */
export function findBannedNameWord(name: string): string | undefined {
  // Full-width letters and narrow spaces look like the usual ones.
  const seen = visible(name).normalize('NFKC').replace(/\s/g, '')
  const lower = seen.replace(newcomer, '').toLowerCase()
  return words.nicknames.find(word => lower.includes(word)) ?? matchLexicon(lexicon, seen)?.word
}
