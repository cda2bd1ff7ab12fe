import { makeAutoObservable } from 'mobx'

/** A request is answered once, however often it is tapped. Others are answered meanwhile. */
export class Answering {
  /** Names the requests whose answers are on their way. */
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
