import { makeAutoObservable, observable } from 'mobx'

/** Addresses of pictures that did not load, which something else stands in for until the connection has come back. */
class BrokenPictures {
  readonly #addresses = observable.set<string>()

  constructor() {
    makeAutoObservable(this)
  }

  /** Observable. */
  has(address: string): boolean {
    return this.#addresses.has(address)
  }

  add(address: string): void {
    this.#addresses.add(address)
  }

  tryAgain(): void {
    this.#addresses.clear()
  }
}
export const brokenPictures = new BrokenPictures()
