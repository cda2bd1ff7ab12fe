import { makeAutoObservable, observableRef, runInAction, when } from 'mobx'
import { people } from '#im/people/people.ts'
import { whenIdle } from '#platform/idle.ts'
import { type ContactGroup, groupContacts, type Spell } from './contact-groups.ts'

type Pinyin = typeof import('pinyin-pro').pinyin

/** Converts names to pinyin, and caches the results. Some characters sound different in a family name, which comes first. */
export function spellWith(pinyin: Pinyin): Spell {
  const known = new Map<string, string>()
  return name => {
    const spelled = known.get(name) ?? pinyin(name, { toneType: 'none', surname: 'head' })
    known.set(name, spelled)
    return spelled
  }
}

/** The person's friends in alphabetical groups. Blocked friends are left out. */
class ContactList {
  /** Undefined until the pinyin dictionary is loaded. */
  spell: Spell | undefined

  constructor() {
    makeAutoObservable(this, { spell: observableRef })
  }

  /** Loads the pinyin dictionary. It is large, so this waits until a list of friends is shown. */
  async loadSpelling(): Promise<void> {
    if (this.spell) return
    await whenIdle()
    const { pinyin } = await import('pinyin-pro')
    const spell = spellWith(pinyin)
    await when(() => people.state !== 'loading')
    // Converts the names in batches, because thousands at once would block the app.
    for (const [index, accountId] of this.accountIds.entries()) {
      if (index % 500 === 0) await whenIdle()
      spell(people.nameOf(accountId))
    }
    runInAction(() => {
      this.spell = spell
    })
  }

  /** Undefined until the pinyin dictionary is loaded. */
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
