import { expect, test } from 'vitest'
import type { Message } from '#im/sdk/types.ts'
import { ShownTimes } from './shown-times.ts'

/** Creates a message for each of these minutes, newest first. */
const written = (...minutes: number[]) =>
  minutes.toReversed().map(minute => ({ messageClientId: `${minute}`, createTime: minute * 60_000 }) as Message)
const shown = (times: ShownTimes, messages: Message[]) =>
  messages
    .filter((_, index) => times.has(messages, index))
    .map(({ messageClientId }) => Number(messageClientId))
    .reverse()

test.each([
  ['the first one', [3, 4], [3]],
  ['after a silence', [0, 1, 7, 8], [0, 7]],
  ['now and then while people go on writing', [0, 2, 4, 6, 8, 10, 12, 14], [0, 6, 12]],
])('a time is shown: %s', (_, minutes, times) => expect(shown(new ShownTimes(), written(...minutes))).toEqual(times))

test('older messages that are loaded later change nothing below them', () => {
  const times = new ShownTimes()
  expect(shown(times, written(8, 10, 12, 14, 16))).toEqual([8, 14])
  expect(shown(times, written(1, 3, 5, 7, 8, 10, 12, 14, 16, 20))).toEqual([1, 7, 14, 20])
})
