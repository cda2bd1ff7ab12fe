import { expect, inject, test } from 'vitest'
import { hour, minute } from '#common/durations.ts'
import type { LevelStatus } from '#common/levels.ts'
import { newDataDir, startTestServer, TestAccount, type TestDevice, type TestServer } from '#server/testing.ts'

const on = (server: TestServer, { id, token, imToken }: TestAccount) => new TestAccount(server, id, token, imToken)
const minutesOf = async (account: TestAccount) =>
  Math.floor(((await account.get<LevelStatus>('/api/level/user/status')).data?.onlineDurationSeconds ?? 0) / 60)

/** Disconnects the device, and waits until every server knows. */
async function leave(device: TestDevice, { id }: TestAccount, servers: readonly TestServer[]) {
  const left = servers.map(({ app }) => app.devices.of(id).size - 1)
  device.close()
  await expect.poll(() => servers.map(({ app }) => app.devices.of(id).size)).toEqual(left)
}

test('the time online counts once for several devices, starts anew each day in China, and survives a restart', async () => {
  const server = await startTestServer()
  const anna = await server.account()
  const phone = await anna.connect()
  await server.advance(30 * minute)
  const laptop = await anna.connect()
  await server.advance(10 * minute)
  await leave(laptop, anna, [server])
  await server.advance(5 * minute)
  expect(await minutesOf(anna)).toBe(45)
  await leave(phone, anna, [server])
  await server.advance(hour)
  expect(await minutesOf(anna)).toBe(45)
  await anna.connect()
  await server.advance(15 * minute)
  expect(await minutesOf(anna)).toBe(60)

  // The test began two hours ago, at noon in China. So the next day begins in ten hours.
  await server.advance(10 * hour + 17 * minute)
  expect(await minutesOf(anna)).toBe(17)
  await server.advance(1000)
  const now = server.clock.now()
  await server.close({ keepData: true })
  const later = await startTestServer(server.dataDir)
  later.clock.advance(now - later.clock.now())
  expect(await minutesOf(on(later, anna))).toBe(17)
  await later.close()
})

test.runIf(inject('postgresUrl'))('the time online is the same on every server, wherever the devices are connected', async () => {
  const sharedDir = newDataDir()
  const one = await startTestServer(sharedDir)
  const two = await startTestServer(newDataDir(), sharedDir)
  const both = [one, two]
  const advance = async (ms: number) => {
    for (const server of both) await server.advance(ms)
  }
  const anna = await one.account()
  const phone = await anna.connect()
  await advance(5 * minute)
  const laptop = await on(two, anna).connect()
  await expect.poll(() => one.app.devices.of(anna.id).size).toBe(2)
  await advance(2 * minute)
  await leave(laptop, anna, both)
  await advance(minute)
  for (const server of both) expect(await minutesOf(on(server, anna))).toBe(8)
  await leave(phone, anna, both)
  await advance(hour)
  for (const server of both) expect(await minutesOf(on(server, anna))).toBe(8)
  await two.close()
  await one.close()
})
