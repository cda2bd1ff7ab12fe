import { expect, test } from 'vitest'
import { inTurn } from './in-turn.ts'

test('what one account asks for at once is worked on one after another, and keeps nobody else waiting', async () => {
  const begun: string[] = []
  const ask = inTurn(async ({ name }: { account: string; name: string }) => {
    begun.push(name)
    for (const began = performance.now(); name === 'a2' && performance.now() - began < 6; );
    if (name === 'a1') throw new Error(name)
  })
  setImmediate(() => begun.push('a request that has just arrived'))
  const asked = ['a1', 'a2', 'a3', 'b1'].map(name => ask({ account: name.slice(0, 1), name }))
  const answers = await Promise.allSettled(asked)
  expect(begun).toEqual(['a1', 'b1', 'a2', 'a request that has just arrived', 'a3'])
  expect(answers.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled', 'fulfilled'])
})
