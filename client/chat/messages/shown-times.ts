import type { Message } from '#im/sdk/types.ts'

const showTimeEvery = 5 * 60_000

/**
 * Decides which messages show their time: the first after a pause, and one every few minutes while people go on writing.
 * Decisions are final, so that older messages that load later move nothing.
 */
export class ShownTimes {
  /** For each message, the last time shown in the chat: its own, or that of an earlier message. */
  readonly #last = new Map<string, { time: number; isItsOwn: boolean }>()

  /** Whether the message at `index` shows its time. `messages` are newest first. */
  has(messages: readonly Message[], index: number): boolean {
    const of = (message: Message | undefined) => this.#last.get(message?.messageClientId ?? '')
    let known = index
    while (known < messages.length && !of(messages[known])) known++
    for (let next = known - 1; next >= index; next--) {
      const [message, older] = [messages[next], messages[next + 1]]
      // Earlier messages may not be loaded yet, so nothing is decided for the oldest one.
      if (!message || !older) continue
      const time = of(older)?.time ?? older.createTime
      const isItsOwn = message.createTime - time > showTimeEvery
      this.#last.set(message.messageClientId, { time: isItsOwn ? message.createTime : time, isItsOwn })
    }
    return of(messages[index])?.isItsOwn ?? true
  }
}
