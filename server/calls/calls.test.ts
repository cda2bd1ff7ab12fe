import { randomUUID } from 'node:crypto'
import { sql } from 'kysely'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { CallEnd, callLimits } from '#common/calls.ts'
import type { TestAccount, TestDevice } from '#server/testing.ts'
import { startTestServer, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const vip = () => ({ vipUntil: server.clock.now() + 24 * 3600_000 })

interface Scene {
  anna: TestAccount
  ben: TestAccount
  /** Anna calls from it. */
  annas: TestDevice
  /** Both of Ben's ring. */
  bens: TestDevice
  bensOther: TestDevice
  callId: string
}

async function ring(): Promise<Scene> {
  const [anna, ben] = [await server.account(vip()), await server.account(vip())]
  const [annas, bens, bensOther] = await Promise.all([anna.connect(), ben.connect(), ben.connect()])
  const callId = randomUUID()
  await annas.ask('callInvite', { callId, callType: 1, accountIds: [ben.id] })
  for (const device of [annas, bens, bensOther]) expect((await device.next('onCallChanged')).call).toMatchObject({ callId, callerId: anna.id })
  return { anna, ben, annas, bens, bensOther, callId }
}

async function talk(): Promise<Scene> {
  const scene = await ring()
  await scene.bens.ask('callAccept', { callId: scene.callId })
  expect((await scene.annas.next('onCallChanged')).call.members.map(({ state }) => state)).toEqual(['joined', 'joined'])
  expect(await scene.bensOther.next('onCallEnd')).toEqual({ callId: scene.callId, reason: CallEnd.otherAccepted })
  await server.advance(65_000)
  return scene
}

/** Its socket breaks, and nobody comes back in time. */
async function lose(device: TestDevice): Promise<void> {
  device.close()
  await device.closed
  const isNoticed = async () => {
    await server.advance(1000)
    const { rows } = await lost.execute(server.app.db.read)
    return rows.length > 0
  }
  await expect.poll(isNoticed).toBe(true)
  await server.advance(callLimits.lostFor)
}
const lost = sql`select 1 from "callMembers" where "lostAt" > 0 and state = 'joined'`

test.each<[string, () => Promise<Scene>, (scene: Scene) => Promise<unknown>, (keyof Scene)[], CallEnd[], number]>([
  ['the caller cancels', ring, s => s.annas.ask('callHangup', s), ['annas', 'bens', 'bensOther'], [11, 11, 11], 2],
  ['the called refuses', ring, s => s.bens.ask('callHangup', s), ['annas', 'bens', 'bensOther'], [13, 13, 17], 3],
  ['nobody answers', ring, () => server.advance(callLimits.ringsFor), ['annas', 'bens', 'bensOther'], [2, 2, 2], 4],
  ['the caller is gone before the answer', ring, s => lose(s.annas), ['bens', 'bensOther'], [11, 11], 2],
  ['the caller hangs up', talk, s => s.annas.ask('callHangup', s), ['annas', 'bens'], [15, 15], 1],
  ['the called hangs up', talk, s => s.bens.ask('callHangup', s), ['annas', 'bens'], [16, 16], 1],
  ['the called loses the network', talk, s => lose(s.bens), ['annas'], [19], 1],
])('%s: both sides know, one record is in the chat, and nobody is in a call', async (_, begin, end, devices, reasons, status) => {
  const scene = await begin()
  const { anna, ben, callId } = scene
  await end({ ...scene, toJSON: () => ({ callId }) } as Scene)
  for (const [index, device] of devices.entries()) {
    expect(await (scene[device] as TestDevice).next('onCallEnd')).toEqual({ callId, reason: reasons[index] })
  }
  const [annasNext, bensNext] = [await anna.connect(), await ben.connect()]
  expect([await annasNext.ask('getCall'), await bensNext.ask('getCall')]).toEqual([null, null])
  const messages = await annasNext.ask('getMessagePage', { conversationId: `${anna.id}|1|${ben.id}`, direction: 'older', limit: 10 })
  expect(messages.map(({ senderId, messageType, attachment }) => ({ senderId, messageType, attachment }))).toEqual([
    {
      senderId: anna.id,
      messageType: 12,
      attachment: {
        type: 1,
        channelId: callId,
        status,
        durations: status === 1 ? [anna, ben].map(({ id }) => ({ accountId: id, duration: expect.any(Number) })) : [],
      },
    },
  ])
})
