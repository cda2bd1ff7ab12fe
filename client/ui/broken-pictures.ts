import { makeAutoObservable, observable } from 'mobx'

/** Addresses of pictures that have failed to load. Components show a fallback until the device is online again. */
class BrokenPictures {
  readonly #addresses = observable.set<string>()

  constructor() {
    makeAutoObservable(this)
  }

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
