import { makeAutoObservable } from 'mobx'
import { session } from '#im/session.ts'

export type ListName = 'square' | 'topics' | 'friends'

/** After this long, people come for what is new, and no longer for where they were. */
const keptFor = 5 * 60_000
/** The first list is loaded before anybody looks at it, and then nobody has a place in it yet. */
const freshFor = 10_000

/** The lists of the circle's tab: each is loaded when it is first opened, and stays where it is while another one is shown. */
class CircleLists {
  current: ListName = 'square'
  /** Of those that were opened: grows when the list should go back to the top and ask anew. */
  readonly turns = new Map<ListName, number>([['square', 0]])
  #wasSeen = false

  constructor() {
    makeAutoObservable(this)
  }

  open(name: ListName): void {
    this.current = name
    if (!this.turns.has(name)) this.turns.set(name, 0)
  }

  renew(): void {
    this.turns.set(this.current, (this.turns.get(this.current) ?? 0) + 1)
  }

  comeBack(awayFor: number): void {
    const isRecent = awayFor < (this.#wasSeen ? keptFor : freshFor)
    this.#wasSeen = true
    if (isRecent) return
    this.renew()
    for (const name of this.turns.keys()) if (name !== this.current) this.turns.delete(name)
  }

  reset(): void {
    this.#wasSeen = false
    this.current = 'square'
    this.turns.clear()
    this.turns.set('square', 0)
  }
}
export const circleLists = new CircleLists()
session.onReset(() => circleLists.reset())
