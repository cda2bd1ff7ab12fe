import { expect, test } from 'vitest'
import { compileLexicon, matchLexicon, type SensitiveRule } from './sensitive-words.ts'

const word = (text: string, block = false): SensitiveRule => ({ id: text, word: text, matchMode: 'TEXT', block })
const pattern = (text: string, block = false): SensitiveRule => ({ ...word(text, block), matchMode: 'REGEX' })
const find = (rules: readonly SensitiveRule[], text: string) => matchLexicon(compileLexicon(rules), text)?.word

test.each([
  ['a blocking word before other words', [word('a'), word('b'), word('c', true)], 'abc', 'c'],
  ['a blocking regular expression before words that do not block', [word('a'), pattern('b+', true)], 'abb', 'b+'],
  ['words before regular expressions', [pattern('a+'), word('b')], 'aab', 'b'],
  ['the first word of the list, wherever it is in the text', [word('b'), word('a')], 'ab', 'b'],
  ['words in upper or lower case', [word('aBc')], 'xAbC', 'aBc'],
  ['regular expressions only in the same case', [pattern('ab')], 'AB', undefined],
  ['words at the end of a long text', [word('赌球')], `${'好'.repeat(4990)}赌球`, '赌球'],
  ['nothing without rules', [], 'abc', undefined],
])('the word check finds %s', (_, rules, text, found) => {
  expect(find(rules, text)).toBe(found)
})

// A busy machine may exceed the time limit once, but not in four runs.
test('slow regular expressions end in time, and invalid ones are reported', { retry: 3 }, () => {
  const endless = ['(a+)+$', '(a|a)*b', '(.*a){20}b']
  const lexicon = compileLexicon([...endless, '(', '(a)\\1', ...Array.from({ length: 96 }, (_, index) => `z${index}`)].map(text => pattern(text)))
  expect(lexicon.ignored).toEqual(['(', '(a)\\1', 'z95'])
  const started = performance.now()
  expect(matchLexicon(lexicon, `${'a'.repeat(1999)}!`)).toBeUndefined()
  expect(performance.now() - started).toBeLessThan(2000)
})
