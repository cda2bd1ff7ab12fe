interface Contact {
  accountId: string
  /** The name that the list shows. */
  name: string
}
export interface ContactGroup {
  /** "A" to "Z", or "#" for everything else. */
  tag: string
  contacts: readonly Contact[]
}

/** Converts Chinese characters to pinyin. Other characters stay as they are. */
export type Spell = (name: string) => string

/** Groups contacts by the first letter of their pinyin, and sorts them by it. The group "#" comes last. */
export function groupContacts(contacts: readonly Contact[], spell: Spell): ContactGroup[] {
  const spelled = contacts.map(contact => ({ contact, sound: spell(contact.name).toUpperCase() }))
  spelled.sort((a, b) => (a.sound < b.sound ? -1 : a.sound > b.sound ? 1 : 0))
  const groups = new Map<string, Contact[]>()
  for (const { contact, sound } of spelled) {
    const tag = /^[A-Z]/.test(sound) ? sound.charAt(0) : '#'
    const group = groups.get(tag)
    if (group) group.push(contact)
    else groups.set(tag, [contact])
  }
  return [...groups]
    .map(([tag, members]) => ({ tag, contacts: members }))
    .sort((a, b) => Number(a.tag === '#') - Number(b.tag === '#') || (a.tag < b.tag ? -1 : 1))
}
