import { makeAutoObservable } from 'mobx'
import { session } from '#im/session.ts'

export type ListName = 'square' | 'topics' | 'friends'

/** Milliseconds. After a longer absence, the list starts at the top with new posts, instead of where the person left it. */
const keepPlaceFor = 5 * 60_000
/** Milliseconds. The first list is loaded before the person opens the tab. If it is older than this by then, it is loaded again. */
const freshFor = 10_000

/** The lists in the community tab. Each is loaded when it is first opened, and keeps its scroll position. */
class CircleLists {
  current: ListName = 'square'
  /** A counter for each opened list. When it grows, the list goes back to the top and loads again. */
  readonly reloadCounts = new Map<ListName, number>([['square', 0]])
  /** Counts returns to the tab after a short absence. At each one, the lists look for new posts. */
  returnCount = 0
  #wasOpened = false

  constructor() {
    makeAutoObservable(this)
  }

  open(name: ListName): void {
    this.current = name
    if (!this.reloadCounts.has(name)) this.reloadCounts.set(name, 0)
  }

  reload(): void {
    this.reloadCounts.set(this.current, (this.reloadCounts.get(this.current) ?? 0) + 1)
  }

  refreshAfter(awayFor: number): void {
    const isReturn = this.#wasOpened
    this.#wasOpened = true
    if (awayFor < (isReturn ? keepPlaceFor : freshFor)) {
      if (isReturn) this.returnCount++
      return
    }
    this.reload()
    for (const name of this.reloadCounts.keys()) if (name !== this.current) this.reloadCounts.delete(name)
  }

  reset(): void {
    this.#wasOpened = false
    this.current = 'square'
    this.reloadCounts.clear()
    this.reloadCounts.set('square', 0)
  }
}
export const circleLists = new CircleLists()
session.onReset(() => circleLists.reset())
