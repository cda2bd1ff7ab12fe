import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Message } from '#client/im/sdk/types.ts'
import { startTestServer, type TestServer } from '#server/testing.ts'
import { TestPhone } from './test-phone.ts'

let server: TestServer
let anna: TestPhone
let ben: TestPhone
const phone = async () => new TestPhone(await server.account(), () => server)
beforeEach(async () => {
  server = await startTestServer()
  ;[anna, ben] = [await phone(), await phone()]
})
afterEach(() => server.close())

const textsOf = (messages: readonly Message[]) => messages.map(message => message.text)
const numbered = (name: string, count: number) => Array.from({ length: count }, (_, index) => `${name}${index}`)
const from = (name: string, texts: readonly string[]) => texts.filter(text => text.startsWith(name))

test('two people write while cables break and the server starts again: everything arrives once and in order', { timeout: 30_000 }, async () => {
  await Promise.all([anna.open(), ben.open()])
  const sent: Promise<{ code: number }>[] = []
  for (let index = 0; index < 60; index++) {
    sent.push(anna.write(ben, `a${index}`), ben.write(anna, `b${index}`))
    if (index % 12 === 5) anna.cable.cut()
    if (index % 12 === 8) ben.cable.cut()
    if (index % 12 === 11) for (const one of [anna, ben]) one.mend()
    if (index === 30) {
      await server.close({ keepData: true })
      server = await startTestServer(server.dataDir)
    }
    await new Promise(resolve => setTimeout(resolve, 10))
  }
  expect(new Set((await Promise.all(sent)).map(({ code }) => code))).toEqual(new Set([0]))
  await expect.poll(() => [ben.heard, anna.heard]).toEqual([numbered('a', 60), numbered('b', 60)])

  const [seenByAnna, seenByBen] = [textsOf(await anna.history(ben)), textsOf(await ben.history(anna))]
  expect(seenByAnna).toEqual(seenByBen)
  expect([from('a', seenByAnna), from('b', seenByAnna)]).toEqual([numbered('a', 60), numbered('b', 60)])
})
