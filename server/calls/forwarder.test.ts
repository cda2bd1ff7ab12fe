import { randomInt, randomUUID } from 'node:crypto'
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { expect, test, vi } from 'vitest'
import { startTestServer, type TestDevice } from '#server/testing.ts'
import { forwarderOf } from './forwarder.ts'

async function startTeamCall() {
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
  return { server, mediaPort, ben, annas, bens, callId, offered }
}

test('members of a team call get a connection through the server, even after the media process was killed', async () => {
  const { server, mediaPort, ben, annas, bens, callId, offered } = await startTeamCall()
  expect(await offered(annas)).toContain(`203.0.113.7 ${mediaPort} typ host`)
  const { pid = 0 } = forwarderOf(server.app).process ?? {}
  expect(pid).toBeGreaterThan(0)
  process.kill(pid, 'SIGKILL')
  await expect.poll(() => forwarderOf(server.app).process).toBeUndefined()
  await offered(annas)
  await offered(bens)
  // The server tells each browser on which tracks it receives the other member.
  const seats = { callId, message: { is: 'seats', seats: expect.arrayContaining([{ accountId: ben.id, picture: true }]) } }
  await expect.poll(() => annas.events.map(({ data }) => data)).toContainEqual(seats)
  await server.close()
})

test('if the media port is in use, the server logs it once and goes on, and tries again every minute', async () => {
  const { server, mediaPort, annas, bens, callId, offered } = await startTeamCall()
  const other = createSocket('udp4').bind(mediaPort)
  await once(other, 'listening')
  const said = vi.spyOn(server.app.log, 'error')
  const join = async () => {
    await annas.ask('callForwarder', { callId, message: { is: 'join' } })
    const { process } = forwarderOf(server.app)
    if (process) await once(process, 'exit')
    return process !== undefined
  }
  const waitAMinute = async () => {
    // Makes both devices send something. Otherwise, on a slow machine, the server may remove them from the call as silent.
    await Promise.all([annas.ask('getCall'), bens.ask('getCall')])
    await server.advance(60_000)
  }
  expect([await join(), await join()]).toEqual([true, false])
  await waitAMinute()
  expect(await join()).toBe(true)
  expect(said.mock.calls).toEqual([[expect.stringContaining(`UDP port ${mediaPort} `)]])

  other.close()
  await waitAMinute()
  await offered(annas)
  await server.close()
})
