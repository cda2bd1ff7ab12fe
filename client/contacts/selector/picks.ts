import { makeAutoObservable, observableRef } from 'mobx'
import { showAppToast } from '#ui/toast.tsx'

interface Limit {
  most: number
  /** Message when the limit is exceeded. Without it, a new selection replaces the oldest one. */
  full?: () => string
}

/** The ids that are selected in a list, in the order of selection. */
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

  toggle(id: string): void {
    if (this.has(id)) this.ids = this.ids.filter(other => other !== id)
    else this.replace(this.#limit && !this.#limit.full ? [...this.ids, id].slice(-this.#limit.most) : [...this.ids, id])
  }

  /** Keeps the first ids if there are too many. */
  replace(ids: readonly string[]): void {
    const { most = ids.length, full } = this.#limit ?? {}
    if (full && ids.length > most) showAppToast(full())
    this.ids = ids.slice(0, most)
  }
}
