import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import SqliteDatabase from 'better-sqlite3'
import { expect, test } from 'vitest'
import WebSocket from 'ws'
import { startTestServer, TestDevice } from '#server/testing.ts'

test('a database that numbered the events of each account goes on, and its devices load everything anew', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'tovrel-'))
  const old = new SqliteDatabase(join(dataDir, 'tovrel.db'))
  old.exec(`
    create table migrations (name text primary key, at bigint not null);
    insert into migrations values ('event log', 1);
    create table events (accountId text, seq integer, event text, data text, at bigint, primary key (accountId, seq));
    insert into events values ('a', 7, 'onBlockListRemoved', null, 1), ('b', 7, 'onBlockListRemoved', null, 1)`)
  old.close()

  const server = await startTestServer(dataDir)
  const anna = await server.account()
  const login = async (lastSeq: number) => {
    const device = new TestDevice(new WebSocket(`${server.address.replace('http', 'ws')}/im`))
    await device.opened
    return device.ask('login', { accountId: anna.id, imToken: anna.imToken, lastSeq })
  }
  expect(await login(7)).toMatchObject({ fullReload: true, seq: 8 })
  await server.app.db.write(tx => tx.deliver(anna.id, 'onBlockListRemoved', { accountId: 'x' }))
  expect(await login(8)).toMatchObject({ fullReload: false, seq: 9 })
  await server.close()
})
