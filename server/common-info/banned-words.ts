import { readFileSync } from 'node:fs'
import { compileLexicon, matchLexicon, matchName, type SensitiveCategory, type SensitiveRule } from '#common/sensitive-words.ts'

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

export const findBannedNameWord = (name: string): string | undefined => matchName(words.nicknames, lexicon, name)
