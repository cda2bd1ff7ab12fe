import { readFileSync } from 'node:fs'
import { ImCode } from '#common/im/codes.ts'
import { readJsonRecord } from '#common/lenient.ts'
import {
  compileLexicon,
  matchLexicon,
  matchName,
  type SensitiveCategory,
  type SensitiveMark,
  type SensitiveRule,
  wordsIn,
} from '#common/sensitive-words.ts'
import { inLanguage, type Language, type Text } from '#common/text.ts'
import type { NewMessage } from '#server/im/messages.ts'

/** What the operator has written into `words.json`. */
interface Words {
  /** `label` is how apps name it to whoever wrote what was kept back. */
  categories: { id: string; label: number; name: Text; tipMessage: Text }[]
  lexicon: SensitiveRule[]
  nicknames: string[]
  /** The app marks messages with these words; they are sent all the same. */
  closelyChecked: string[]
}

export const words: Words = JSON.parse(readFileSync(new URL('./words.json', import.meta.url), 'utf8'))
export const lexicon = compileLexicon(words.lexicon)

export const categoriesIn = (language: Language): SensitiveCategory[] =>
  words.categories.map(({ id, name, tipMessage }) => ({ id, name: inLanguage(name, language), tipMessage: inLanguage(tipMessage, language) }))

/** The word for which a text is refused: in posts, comments and whatever else people write. */
export function findBannedWord(text: string): string | undefined {
  const rule = matchLexicon(lexicon, text)
  return rule?.block ? rule.word : undefined
}

export const findBannedNameWord = (name: string): string | undefined => matchName(words.nicknames, lexicon, name)

/** "Other", where a rule has no category. */
const otherLabel = 900

/** Keeps a message back from everybody but its sender, or marks it, so that its readers are warned. */
export function checkMessage(message: NewMessage): void {
  const rule = matchLexicon(lexicon, wordsIn(message))
  if (!rule) return
  const category = words.categories.find(({ id }) => id === rule.categoryId)
  if (rule.block) {
    message.errorCode = ImCode.contentFilter
    message.filterLabel = category?.label ?? otherLabel
    return
  }
  const yxSensitive: SensitiveMark = { hit: 1, categoryId: rule.categoryId ?? null, categoryName: category?.name[0] ?? '', word: rule.word }
  message.serverExtension = JSON.stringify({ ...readJsonRecord(message.serverExtension), yxSensitive })
}
