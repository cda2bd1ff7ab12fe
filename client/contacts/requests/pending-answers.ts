import { makeAutoObservable } from 'mobx'

/** Ignores further taps while a request is being answered. Other requests can be answered at the same time. */
export class PendingAnswers {
  /** The requests that are being answered. */
  private readonly keys = new Set<string>()

  constructor() {
    makeAutoObservable(this)
  }

  runs(key: string): boolean {
    return this.keys.has(key)
  }

  async run(key: string, work: () => Promise<void>): Promise<void> {
    if (this.keys.has(key)) return
    this.keys.add(key)
    try {
      await work()
    } finally {
      this.end(key)
    }
  }

  private end(key: string): void {
    this.keys.delete(key)
  }
}
