import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { askServer, listenForCommands } from './admin-socket.ts'
import { newDataDir, startTestServer, type TestServer } from './testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

test('a running server accepts commands only from its own system user', async () => {
  const { id } = await server.account({ name: '安娜' })
  expect(await askServer(server.dataDir, [])).toBeUndefined()
  const socket = listenForCommands(server.server)
  expect(statSync(join(server.dataDir, 'admin.sock')).mode & 0o777).toBe(0o600)
  expect(await askServer(server.dataDir, ['level', id, '7'])).toEqual({ exitCode: 0, text: `安娜 (${id}) has level 7` })
  socket.close()
  await once(socket, 'close')
  expect(await askServer(server.dataDir, [])).toBeUndefined()
})

test('a command for a missing database fails, and does not create one', () => {
  const env = { ...process.env, DATA_DIR: newDataDir(), DATABASE_URL: '' }
  const { status, stderr } = spawnSync('node_modules/.bin/tsx', ['server/admin.ts', 'restored'], { env, encoding: 'utf8' })
  expect({ status, stderr }).toEqual({ status: 1, stderr: expect.stringMatching(/^There is no .*tovrel\.db: .*\n$/) })
  expect(existsSync(join(env.DATA_DIR, 'tovrel.db'))).toBe(false)
})

test.each([
  ['', 0, /^Usage.*\n {2}vip <phone> <days> /],
  ['fly 3', 2, /^There is no command "fly"\.\nUsage.*\n {2}vip /],
  ['vip 13800000001', 2, /^Usage.*\n {2}vip <phone> <days> .*$/],
  ['level nobody 7', 1, /^User does not exist$/],
  ['level nobody 101', 1, /^Levels are 1 to 100$/],
])('"%s" exits with %i and prints the usage or the reason', async (line, exitCode, text) => {
  expect(await server.admin(line)).toEqual({ exitCode, text: expect.stringMatching(text) })
})
