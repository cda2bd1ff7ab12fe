import type { Spell } from '#client/contacts/list/contact-groups.ts'

/** Whether the keyword means this name: a part of it as it is written, or as it is said, in full or by first letters. */
export function isMeant(name: string, keyword: string, spell: Spell): boolean {
  const wanted = keyword.toLowerCase()
  if (name.toLowerCase().includes(wanted)) return true
  const letters = wanted.replaceAll(' ', '')
  if (!/^[a-z]+$/.test(letters)) return false
  const syllables = spell(name).toLowerCase().split(' ')
  if (
    syllables
      .map(syllable => syllable.charAt(0))
      .join('')
      .includes(letters)
  )
    return true
  return syllables.some((_, index) => syllables.slice(index).join('').startsWith(letters))
}
