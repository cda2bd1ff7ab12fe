import { makeAutoObservable, observableRef, runInAction, when } from 'mobx'
import { people } from '#im/people/people.ts'
import { pause } from '#platform/pause.ts'
import { type ContactGroup, groupContacts, type Spell } from './contact-groups.ts'

type Pinyin = typeof import('pinyin-pro').pinyin

/** Family names have sounds of their own. Names come again and again, so each is spelled once. */
export function spellWith(pinyin: Pinyin): Spell {
  const known = new Map<string, string>()
  return name => {
    const spelled = known.get(name) ?? pinyin(name, { toneType: 'none', surname: 'head' })
    known.set(name, spelled)
    return spelled
  }
}

/** My friends, without those that I have blocked, under their letters. */
class ContactList {
  /** None until the dictionary is there. */
  spell: Spell | undefined

  constructor() {
    makeAutoObservable(this, { spell: observableRef })
  }

  /** The dictionary is large: it comes when the first list is shown. */
  async loadSpelling(): Promise<void> {
    if (this.spell) return
    const { pinyin } = await import('pinyin-pro')
    const spell = spellWith(pinyin)
    await when(() => people.state !== 'loading')
    // Thousands of names at once would hold up whoever taps meanwhile.
    for (const [index, accountId] of this.accountIds.entries()) {
      spell(people.nameOf(accountId))
      if (index % 100 === 99) await pause(0)
    }
    runInAction(() => {
      this.spell = spell
    })
  }

  /** None until the names can be spelled. */
  get groups(): readonly ContactGroup[] | undefined {
    return this.groupsOf(this.accountIds)
  }

  get accountIds(): readonly string[] {
    return [...people.friends.keys()].filter(id => !people.blocked.has(id))
  }

  groupsOf(accountIds: readonly string[]): readonly ContactGroup[] | undefined {
    const contacts = () => accountIds.map(accountId => ({ accountId, name: people.nameOf(accountId) }))
    return this.spell && groupContacts(contacts(), this.spell)
  }
}
export const contactList = new ContactList()
