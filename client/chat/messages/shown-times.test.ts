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
  ['above the first message', [3, 4], [3]],
  ['after a pause', [0, 1, 7, 8], [0, 7]],
  ['every few minutes while people go on writing', [0, 2, 4, 6, 8, 10, 12, 14], [0, 6, 12]],
])('a chat shows the time %s', (_, minutes, times) => expect(shown(new ShownTimes(), written(...minutes))).toEqual(times))

test('loading older messages does not change the times shown below them', () => {
  const times = new ShownTimes()
  expect(shown(times, written(8, 10, 12, 14, 16))).toEqual([8, 14])
  expect(shown(times, written(1, 3, 5, 7, 8, 10, 12, 14, 16, 20))).toEqual([1, 7, 14, 20])
})
