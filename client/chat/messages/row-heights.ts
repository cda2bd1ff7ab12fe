import type { Message } from '#im/sdk/types.ts'

/** Pixels. Assumed height of a row that was not rendered yet. It is constant, because a changed estimate would move other rows. */
const estimatedHeight = 72

/** A range of rows. `end` is not part of it. */
export interface RowRange {
  first: number
  end: number
}

/**
 * Heights and positions of the rows in a chat, in pixels. Positions count from the bottom, where the newest message is, so that
 * they stay when older messages load above. `messages` are newest first.
 */
export class RowHeights {
  private readonly heights = new Map<string, number>()
  private messages: readonly Message[] = []
  /** The positions that were computed already, beginning with the newest message. */
  private positions = [0]

  of({ messageClientId }: Message): number {
    return this.heights.get(messageClientId) ?? estimatedHeight
  }

  /** Returns true if the height has changed. */
  set(messages: readonly Message[], index: number, height: number): boolean {
    const message = messages[index]
    if (!message || this.heights.get(message.messageClientId) === height) return false
    this.heights.set(message.messageClientId, height)
    this.positions.length = Math.min(this.positions.length, index + 1)
    return true
  }

  /** Position of a row: the distance from the bottom of the list to the row's lower edge. */
  positionOf(messages: readonly Message[], index: number): number {
    if (messages !== this.messages) {
      this.messages = messages
      this.positions = [0]
    }
    for (let next = this.positions.length; next <= index; next++) {
      const below = messages[next - 1]
      this.positions.push((this.positions[next - 1] ?? 0) + (below ? this.of(below) : 0))
    }
    return this.positions[index] ?? 0
  }

  /** The rows that are at least partly between two positions. */
  between(messages: readonly Message[], from: number, to: number): RowRange {
    const last = messages.length - 1
    const first = Math.min(
      Math.max(0, last),
      this.firstWhere(last, row => this.positionOf(messages, row + 1) > from),
    )
    return { first, end: this.firstWhere(messages.length, row => this.positionOf(messages, row) >= to) }
  }

  /** Binary search for the first row for which `holds` is true. Returns `end` if there is none. */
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
