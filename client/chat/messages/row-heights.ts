import type { Message } from '#im/sdk/types.ts'

/** Never changes, so that a row which was not drawn yet stands still. */
const usual = 72

/** From one row up to, but without, another. */
export interface Stretch {
  first: number
  end: number
}

/**
 * How high the rows of a chat are, and where each stands. Distances count from the foot, where the newest
 * message is: older ones that are loaded above change none of them. `messages` are newest first.
 */
export class RowHeights {
  private readonly heights = new Map<string, number>()
  private messages: readonly Message[] = []
  /** Lower edges of the first rows, as far as somebody has asked. */
  private feet = [0]

  of({ messageClientId }: Message): number {
    return this.heights.get(messageClientId) ?? usual
  }

  /** Good enough for rows above the reader: they move nothing. */
  guess(rows: number): number {
    return Math.max(0, rows) * usual
  }

  /** True when that is news. */
  set(messages: readonly Message[], index: number, height: number): boolean {
    const message = messages[index]
    if (!message || this.heights.get(message.messageClientId) === height) return false
    this.heights.set(message.messageClientId, height)
    this.feet.length = Math.min(this.feet.length, index + 1)
    return true
  }

  /** From the foot to the lower edge of a row. */
  foot(messages: readonly Message[], index: number): number {
    if (messages !== this.messages) {
      this.messages = messages
      this.feet = [0]
    }
    for (let next = this.feet.length; next <= index; next++) {
      const below = messages[next - 1]
      this.feet.push((this.feet[next - 1] ?? 0) + (below ? this.of(below) : 0))
    }
    return this.feet[index] ?? 0
  }

  /** The rows that touch what lies between two distances from the foot. */
  between(messages: readonly Message[], from: number, to: number): Stretch {
    const last = messages.length - 1
    const first = Math.min(
      Math.max(0, last),
      this.firstWhere(last, row => this.foot(messages, row + 1) > from),
    )
    return { first, end: this.firstWhere(messages.length, row => this.foot(messages, row) >= to) }
  }

  /** Of rows that lie ever higher; `end` when it holds for none before it. */
  private firstWhere(end: number, holds: (row: number) => boolean): number {
    let low = 0
    let high = end
    while (low < high) {
      const middle = (low + high) >> 1
      if (holds(middle)) high = middle
      else low = middle + 1
    }
    return low
  }
}
