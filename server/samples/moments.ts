import type { Tx } from '#server/core/database.ts'

export interface Moment {
  /** In milliseconds. */
  ago: number
  happens(): Promise<unknown>
}

/** Things happen in their order, by the same roads as everybody's. What features write then has the time of its moment. */
export async function relive(tx: Tx, moments: readonly Moment[]): Promise<void> {
  const time: { now: number } = tx
  const { now } = tx
  for (const { ago, happens } of moments.toSorted((one, other) => other.ago - one.ago)) {
    time.now = now - ago
    await happens()
  }
  time.now = now
}
