import { makeAutoObservable } from 'mobx'
import { session } from '#im/session.ts'

export type ListName = 'square' | 'topics' | 'friends'

/** Milliseconds. After a longer absence, the list starts at the top with new posts, instead of where the person left it. */
const keptFor = 5 * 60_000
/** Milliseconds. The first list is loaded before the tab is ever opened. If that was longer ago, it is loaded again. */
const freshFor = 10_000

/** The lists in the community tab. Each is loaded when it is first opened, and keeps its scroll position. */
class CircleLists {
  current: ListName = 'square'
  /** A counter for each opened list. When it grows, the list goes back to the top and loads again. */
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
