import type { Tx } from '#server/core/database.ts'

export interface Moment {
  /** Milliseconds before now. */
  ago: number
  run(): Promise<unknown>
}

/** Runs the moments, oldest first. `tx.now` is the time of each moment, so that everything is stored with this time. */
export async function runMoments(tx: Tx, moments: readonly Moment[]): Promise<void> {
  const time: { now: number } = tx
  const { now } = tx
  for (const { ago, run } of moments.toSorted((one, other) => other.ago - one.ago)) {
    time.now = now - ago
    await run()
  }
  time.now = now
}
