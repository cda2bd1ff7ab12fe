import type { Message } from '#im/sdk/types.ts'

/** Never changes, so that a row which was not drawn yet stands still. */
const guess = 72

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

  of({ messageClientId }: Message): number {
    return this.heights.get(messageClientId) ?? guess
  }

  set(messageClientId: string, height: number): void {
    this.heights.set(messageClientId, height)
  }

  /** All rows of the stretch together. */
  sum(messages: readonly Message[], first: number, end: number): number {
    let height = 0
    for (let index = first; index < Math.min(end, messages.length); index++) height += this.of(messages[index] as Message)
    return height
  }

  /** The rows that touch what lies between two distances from the foot. */
  between(messages: readonly Message[], from: number, to: number): Stretch {
    let distance = 0
    let first = 0
    for (; first < messages.length - 1; first++) {
      const height = this.of(messages[first] as Message)
      if (distance + height > from) break
      distance += height
    }
    let end = first
    for (; end < messages.length && distance < to; end++) distance += this.of(messages[end] as Message)
    return { first, end }
  }
}
