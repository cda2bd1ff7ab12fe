import { makeAutoObservable, observableRef } from 'mobx'
import { showAppToast } from '#ui/toast.tsx'

interface Limit {
  most: number
  /** Said to who wants more. Without it, a tap on another one takes the place of the last. */
  full?: () => string
}

/** What is chosen from a list, in the order of choosing. */
export class Picks {
  ids: readonly string[]
  readonly #limit: Limit | undefined

  constructor(chosen: readonly string[] = [], limit?: Limit) {
    this.ids = chosen
    this.#limit = limit
    makeAutoObservable(this, { ids: observableRef })
  }

  has(id: string): boolean {
    return this.ids.includes(id)
  }

  /** A tap on a row: chooses it, or no longer. */
  toggle(id: string): void {
    if (this.has(id)) this.ids = this.ids.filter(other => other !== id)
    else this.replace(this.#limit && !this.#limit.full ? [...this.ids, id].slice(-this.#limit.most) : [...this.ids, id])
  }

  /** Of too many, the first remain. */
  replace(ids: readonly string[]): void {
    const { most = ids.length, full } = this.#limit ?? {}
    if (full && ids.length > most) showAppToast(full())
    this.ids = ids.slice(0, most)
  }
}
