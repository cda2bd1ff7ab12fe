interface Contact {
  accountId: string
  /** As the list shows it. */
  name: string
}
export interface ContactGroup {
  /** "A" to "Z", or "#" for everything else. */
  tag: string
  contacts: readonly Contact[]
}

/** Spells a name in Latin letters; what is no Chinese character stays as it is. */
export type Spell = (name: string) => string

/** Under the first letter of how the names are said, "#" last; within a group as they are said. */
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
