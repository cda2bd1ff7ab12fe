export interface SensitiveRule {
  id: string
  word: string
  /** TEXT: the word stands anywhere, in capitals or not. REGEX: a pattern that is true to case. */
  matchMode: 'TEXT' | 'REGEX'
  categoryId?: string
  /** Such a text is not sent at all. */
  block: boolean
}

export interface SensitiveCategory {
  id: string
  name: string
  tipMessage: string
}

interface Lexicon {
  texts: readonly { rule: SensitiveRule; word: string }[]
  patterns: readonly { rule: SensitiveRule; pattern: RegExp }[]
}

const mostPatterns = 100

/** Leaves out patterns that don't compile, and those beyond the hundredth. */
export function compileLexicon(rules: readonly SensitiveRule[]): Lexicon {
  const worded = rules.filter(rule => rule.word)
  return {
    texts: worded.filter(rule => rule.matchMode === 'TEXT').map(rule => ({ rule, word: rule.word.toLowerCase() })),
    patterns: worded
      .filter(rule => rule.matchMode !== 'TEXT')
      .slice(0, mostPatterns)
      .flatMap(rule => {
        try {
          return [{ rule, pattern: new RegExp(rule.word) }]
        } catch {
          return []
        }
      }),
  }
}

/** Without the signs that nobody sees: they would split a word into two that are allowed. */
export const visible = (text: string): string => text.replace(/\p{Default_Ignorable_Code_Point}+/gu, '')

/** Words before patterns; among several the first that blocks, else the first. */
export function matchLexicon({ texts, patterns }: Lexicon, text: string): SensitiveRule | undefined {
  const seen = visible(text)
  const lower = seen.toLowerCase()
  const hits = [...texts.filter(({ word }) => lower.includes(word)), ...patterns.filter(({ pattern }) => pattern.test(seen))].map(({ rule }) => rule)
  return hits.find(rule => rule.block) ?? hits[0]
}

/** How the app calls newcomers, and teams after them. */
const newcomer = /Tovrel友/g

/** The word for which a name is refused. Beside those of the lexicon there are some that only names may not have: they pretend to be somebody official. */
export function matchName(nameWords: readonly string[], lexicon: Lexicon, name: string): string | undefined {
  // Full-width letters and narrow spaces look like the usual ones.
  const seen = visible(name).normalize('NFKC').replace(/\s/g, '')
  const lower = seen.replace(newcomer, '').toLowerCase()
  return nameWords.find(word => lower.includes(word)) ?? matchLexicon(lexicon, seen)?.word
}
