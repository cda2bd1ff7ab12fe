import type { Clock } from './clock.ts'

const fewWindows = 100_000

/** Counts in windows of fixed length; forgotten at a restart, which is soon enough for limits of minutes. */
export class RateLimits {
  private readonly windows = new Map<string, { count: number; ends: number }>()
  private tidyAt = fewWindows

  constructor(private readonly clock: Clock) {}

  /** False when the key has used up its share of the window. */
  take(key: string, most: number, windowMs: number, amount = 1): boolean {
    const now = this.clock.now()
    if (this.windows.size > this.tidyAt) this.forgetEnded(now)
    const window = this.windows.get(key)
    if (!window || window.ends <= now) {
      this.windows.set(key, { count: amount, ends: now + windowMs })
      return amount <= most
    }
    window.count += amount
    return window.count <= most
  }

  /** False when the account asks for more than any app needs: its requests run in circles. */
  takeRequest(accountId: string): boolean {
    return this.take(`requests of ${accountId}`, 3000, 60_000)
  }

  /** Starts the count again, as after the right password. */
  forget(key: string): void {
    this.windows.delete(key)
  }

  private forgetEnded(now: number): void {
    for (const [key, window] of this.windows) if (window.ends <= now) this.windows.delete(key)
    this.tidyAt = Math.max(fewWindows, 2 * this.windows.size)
  }
}
