import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pino } from 'pino'
import { expect, test } from 'vitest'
import WebSocket from 'ws'
import { openSession } from '#server/core/sessions.ts'
import { createUser } from '#server/people/users.ts'
import { createServer } from '#server/server.ts'
import { databaseFor, TestDevice } from '#server/testing.ts'
import { textTo } from './testing.ts'

test('a second server cannot open the same data, and all acknowledged messages survive a kill', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'tovrel-'))
  const databaseUrl = await databaseFor(dataDir)
  const open = () => createServer({ port: 0, dataDir, databaseUrl }, undefined, pino({ level: 'silent' }))
  const first = await open()
  const anna = await first.app.db.write(async tx => {
    const { id } = await createUser(tx, { phone: null, passwordHash: '', name: 'Anna' })
    return { accountId: id, ...(await openSession(tx, { accountId: id, deviceId: 'hers', deviceKind: 'web' })) }
  })
  await first.close()

  const running = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
    env: { ...process.env, PORT: '0', DATA_DIR: dataDir, DATABASE_URL: databaseUrl },
  })
  const ended = once(running, 'exit')
  let output = ''
  for await (const text of running.stdout) {
    output += text
    if (output.includes('http://localhost:')) break
  }
  if (!databaseUrl) await expect(open()).rejects.toThrow('Another server is running')
  const device = new TestDevice(new WebSocket(`ws://127.0.0.1:${/localhost:(\d+)/.exec(output)?.[1]}/im`))
  await device.opened
  await device.ask('login', { accountId: anna.accountId, imToken: anna.imToken })
  const acknowledged: string[] = []
  for (let count = 0; count < 250; count++) {
    const message = textTo(anna.accountId)
    void device.ask('sendMessage', message).then(({ messageClientId }) => {
      acknowledged.push(messageClientId)
      if (acknowledged.length === 100) running.kill('SIGKILL')
    })
  }
  await ended

  const again = await open()
  const stored = await again.app.db.read.selectFrom('messages').select('clientId').execute()
  expect(acknowledged.length).toBeGreaterThanOrEqual(100)
  expect(stored.map(row => row.clientId)).toEqual(expect.arrayContaining(acknowledged))
  await again.close()
  rmSync(dataDir, { recursive: true })
})
