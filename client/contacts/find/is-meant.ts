import { contactList } from '#client/contacts/list/contact-list.ts'
import { people } from '#im/people/people.ts'

/** By what I call them, by their own name or by their number. */
export function isPersonMeant(accountId: string, keyword: string): boolean {
  const names = [people.aliasOf(accountId), people.nicknameOf(accountId)]
  const numbers = [accountId, people.numberOf(accountId)]
  return names.some(name => isMeant(name, keyword)) || numbers.some(number => number.toLowerCase().includes(keyword.toLowerCase()))
}

/** Whether the keyword means this name: a part of it as it is written, or as it is said, in full or by first letters. */
export function isMeant(name: string, keyword: string, spell = contactList.spell): boolean {
  const wanted = keyword.toLowerCase()
  if (name.toLowerCase().includes(wanted)) return true
  const letters = wanted.replaceAll(' ', '')
  if (!/^[a-z]+$/.test(letters)) return false
  const syllables = (spell?.(name) ?? name).toLowerCase().split(' ')
  if (
    syllables
      .map(syllable => syllable.charAt(0))
      .join('')
      .includes(letters)
  )
    return true
  return syllables.some((_, index) => syllables.slice(index).join('').startsWith(letters))
}
