import { readFileSync } from 'node:fs'
import { ImCode } from '#common/im/codes.ts'
import { readJsonRecord } from '#common/lenient.ts'
import {
  compileLexicon,
  matchLexicon,
  matchName,
  readableTextOf,
  type SensitiveCategory,
  type SensitiveMark,
  type SensitiveRule,
} from '#common/sensitive-words.ts'
import { inLanguage, type Language, type Text } from '#common/text.ts'
import type { NewMessage } from '#server/im/messages.ts'

/** Content of `words.json`, which the operator edits. */
interface Words {
  /** `label`: number that tells the sender's app why a message was blocked. */
  categories: { id: string; label: number; name: Text; tipMessage: Text }[]
  lexicon: SensitiveRule[]
  nicknames: string[]
  /** Words for a stricter check in the app. The current app does not use them. */
  closelyChecked: string[]
}

export const words: Words = JSON.parse(readFileSync(new URL('./words.json', import.meta.url), 'utf8'))
export const lexicon = compileLexicon(words.lexicon)

export const categoriesIn = (language: Language): SensitiveCategory[] =>
  words.categories.map(({ id, name, tipMessage }) => ({ id, name: inLanguage(name, language), tipMessage: inLanguage(tipMessage, language) }))

/** Returns the word for which a text is refused. Applies to posts, comments and everything else that people publish. */
export function findBannedWord(text: string): string | undefined {
  const rule = matchLexicon(lexicon, text)
  return rule?.block ? rule.word : undefined
}

export const findBannedNameWord = (name: string): string | undefined => matchName(words.nicknames, lexicon, name)

/** Label of rules without a category. */
const otherLabel = 900

/** Checks a message for banned words. Some block it, so that only the sender sees it. Others add a warning for its readers. */
export function filterMessage(message: NewMessage): void {
  const rule = matchLexicon(lexicon, readableTextOf(message))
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
