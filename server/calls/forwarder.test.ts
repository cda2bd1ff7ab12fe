import { randomInt, randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { startTestServer, type TestDevice } from '#server/testing.ts'
import { forwarderOf } from './forwarder.ts'

test('who joins a team call is offered a way through the server, also after its media process was killed', async () => {
  const mediaPort = randomInt(20_000, 30_000)
  const server = await startTestServer(undefined, undefined, { mediaPort, mediaAddress: '203.0.113.7' })
  const anna = await server.account({ vipUntil: server.clock.now() + 3600_000 })
  const ben = await server.account()
  const teamId = await server.team(anna, { members: [ben] })
  const [annas, bens] = [await anna.connect(), await ben.connect()]
  const callId = randomUUID()
  await annas.ask('callInvite', { callId, device: 'a', callType: 2, accountIds: [ben.id], teamId })
  await bens.ask('callAccept', { callId, device: 'b' })

  const offered = async (device: TestDevice) => {
    await device.ask('callForwarder', { callId, message: { is: 'join' } })
    for (;;) {
      const { message } = await device.next('onCallForwarder')
      if (message.is === 'offer') return message.sdp
    }
  }
  expect(await offered(annas)).toContain(`203.0.113.7 ${mediaPort} typ host`)
  const { pid = 0 } = forwarderOf(server.app).process ?? {}
  expect(pid).toBeGreaterThan(0)
  process.kill(pid, 'SIGKILL')
  await expect.poll(() => forwarderOf(server.app).process).toBeUndefined()
  await offered(annas)
  await offered(bens)
  // Each is told where the other one sits.
  const seats = { callId, message: { is: 'seats', seats: expect.arrayContaining([{ accountId: ben.id, picture: true }]) } }
  await expect.poll(() => annas.events.map(({ data }) => data)).toContainEqual(seats)
  await server.close()
})
