import { expect, test } from 'vitest'
import { inTurn } from './in-turn.ts'

test('what waits in one line is worked on one after another, whatever becomes of it; other lines go on', async () => {
  const begun: string[] = []
  const ask = (name: string) =>
    inTurn(name.slice(0, 1), async () => {
      begun.push(name)
      if (name === 'a1') throw new Error(name)
    })
  const answers = await Promise.allSettled(['a1', 'a2', 'b1'].map(ask))
  expect(begun).toEqual(['a1', 'b1', 'a2'])
  expect(answers.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled'])
})
