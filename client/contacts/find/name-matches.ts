import { contactList } from '#client/contacts/list/contact-list.ts'
import { people } from '#im/people/people.ts'

/** True if the keyword is part of the person's alias, nickname, account id or account number. */
export function personMatches(accountId: string, keyword: string): boolean {
  const names = [people.aliasOf(accountId), people.nicknameOf(accountId)]
  const numbers = [accountId, people.numberOf(accountId)]
  return names.some(name => nameMatches(name, keyword)) || numbers.some(number => number.toLowerCase().includes(keyword.toLowerCase()))
}

/** True if the keyword is in the name, or in its pinyin from the start of a syllable. First letters of the syllables are enough. */
export function nameMatches(name: string, keyword: string, spell = contactList.spell): boolean {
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
