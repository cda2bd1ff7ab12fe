import { makeAutoObservable } from 'mobx'

/** One request is answered at a time: a tap on another one meanwhile does nothing. */
export class Answering {
  /** Names the request whose answer is on its way. */
  key: string | undefined

  constructor() {
    makeAutoObservable(this)
  }

  async run(key: string, work: () => Promise<void>): Promise<void> {
    if (this.key !== undefined) return
    this.key = key
    try {
      await work()
    } finally {
      this.end()
    }
  }

  private end(): void {
    this.key = undefined
  }
}
