import { RE2JS } from 're2js'
import { readFileAddress } from './files.ts'
import { removeInvisible } from './graphemes.ts'
import type { SentMessage } from './im/records.ts'
import { type Fields, readRecord, readText } from './lenient.ts'

export interface SensitiveRule {
  id: string
  word: string
  /** TEXT: finds the word anywhere, ignoring case. REGEX: a regular expression, which is case-sensitive. */
  matchMode: 'TEXT' | 'REGEX'
  categoryId?: string
  /** True: messages with this word are not sent. */
  block: boolean
}

export interface SensitiveCategory {
  id: string
  name: string
  tipMessage: string
}

/** Marks a message that contains a sensitive word but was sent. Stored as `yxSensitive` in its extension. */
export interface SensitiveMark {
  hit: 1
  categoryId: string | null
  categoryName: string
  word: string
}

interface TextRule {
  rule: SensitiveRule
  word: string
  /** If several words match, the one with the lowest rank is reported: blocking ones first, then in the order of the list. */
  rank: number
}

interface PatternRule {
  rule: SensitiveRule
  pattern: RE2JS
}

export interface Lexicon {
  /** Words by their first UTF-16 unit, so that a search for thousands of them takes hardly longer than for a few. */
  texts: ReadonlyMap<number, readonly TextRule[]>
  patterns: readonly PatternRule[]
  /** Invalid regular expressions, and those above the maximum number. */
  ignored: readonly string[]
}

const mostPatterns = 100
/** UTF-16 units. Only this part of a text is matched against regular expressions. */
const patternSearchLength = 2000

export function compileLexicon(rules: readonly SensitiveRule[]): Lexicon {
  const texts = new Map<number, TextRule[]>()
  const patterns: PatternRule[] = []
  const ignored: string[] = []
  let tried = 0
  for (const [index, rule] of rules.entries()) {
    if (!rule.word) continue
    if (rule.matchMode === 'TEXT') {
      const word = rule.word.toLowerCase()
      const first = word.charCodeAt(0)
      const candidates = texts.get(first) ?? []
      texts.set(first, candidates)
      candidates.push({ rule, word, rank: rule.block ? index : rules.length + index })
    } else {
      const pattern = ++tried <= mostPatterns ? compilePattern(rule.word) : undefined
      if (pattern) patterns.push({ rule, pattern })
      else ignored.push(rule.word)
    }
  }
  return { texts, patterns, ignored }
}

/**
 * Compiles the word for RE2, which searches in linear time but supports no backreferences. JavaScript's own regular expressions
 * can take hours for a single text.
 */
function compilePattern(word: string): RE2JS | undefined {
  try {
    return RE2JS.compile(word)
  } catch {
    return undefined
  }
}

/** Finds the most important matching rule: blocking rules first, then words before regular expressions. */
export function matchLexicon({ texts, patterns }: Lexicon, text: string): SensitiveRule | undefined {
  // Removes invisible characters, which could hide a word from the search.
  const seen = removeInvisible(text)
  const found = findText(texts, seen.toLowerCase())
  if (found?.block) return found
  const start = seen.slice(0, patternSearchLength)
  const fitting = patterns.filter(({ rule, pattern }) => (rule.block || !found) && pattern.test(start)).map(({ rule }) => rule)
  return fitting.find(rule => rule.block) ?? found ?? fitting[0]
}

function findText(texts: Lexicon['texts'], text: string): SensitiveRule | undefined {
  let best: TextRule | undefined
  for (let at = 0; at < text.length; at++) {
    // Runs for every message. Compares character codes, because creating a string for each character would be slow.
    const alike = texts.get(text.charCodeAt(at))
    if (!alike) continue
    for (const candidate of alike) {
      if (candidate.rank < (best?.rank ?? Number.POSITIVE_INFINITY) && text.startsWith(candidate.word, at)) best = candidate
    }
  }
  return best?.rule
}

/** Returns all readable text of a message. Joins title and body, because a word may be split between them. */
export function readableTextOf({ text, attachment }: Pick<SentMessage, 'text' | 'attachment'>): string {
  if (!attachment) return text
  const { md5, data, ...fields }: Fields = { ...attachment }
  const { title, body, ...others } = readRecord(data)
  return [readText(title) + readText(body), text, ...textsIn([fields, others])].join('\n')
}

function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return readFileAddress(value) ? [] : [value]
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : []
}

/** Default names begin with "Tovrel", which is forbidden in all other names. */
const defaultNamePrefix = /Tovrel友/g

/** Returns the word that makes a name invalid. `nameWords` are forbidden only in names: they suggest an official account. */
export function matchName(nameWords: readonly string[], lexicon: Lexicon, name: string): string | undefined {
  // Replaces full-width letters and removes spaces, which could disguise a word.
  const seen = removeInvisible(name).normalize('NFKC').replace(/\s/g, '')
  const lower = seen.replace(defaultNamePrefix, '').toLowerCase()
  return nameWords.find(word => lower.includes(word)) ?? matchLexicon(lexicon, seen)?.word
}
