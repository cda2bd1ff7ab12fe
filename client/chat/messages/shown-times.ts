import type { Message } from '#im/sdk/types.ts'

const quietTime = 5 * 60_000

/**
 * Which messages show when they were written: the first after a silence, and one every few minutes while people go on
 * writing. What was decided stays, so that older messages that are loaded later move nothing.
 */
export class ShownTimes {
  /** For each message the last time shown up to it. */
  readonly #last = new Map<string, { time: number; isItsOwn: boolean }>()

  /** `messages` are newest first. */
  has(messages: readonly Message[], index: number): boolean {
    const of = (message: Message | undefined) => this.#last.get(message?.messageClientId ?? '')
    let known = index
    while (known < messages.length && !of(messages[known])) known++
    for (let next = known - 1; next >= index; next--) {
      const [message, older] = [messages[next], messages[next + 1]]
      // Before the oldest one there may be others, which are not loaded yet.
      if (!message || !older) continue
      const time = of(older)?.time ?? older.createTime
      const isItsOwn = message.createTime - time > quietTime
      this.#last.set(message.messageClientId, { time: isItsOwn ? message.createTime : time, isItsOwn })
    }
    return of(messages[index])?.isItsOwn ?? true
  }
}
