import { sql } from 'kysely'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { findLanguage, moveLanguages } from './core/languages.ts'
import type { Schema } from './core/tables.ts'
import { startTestServer, type TestServer } from './testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

test('an account has the language of its last request or login, which is stored only when it changes', async () => {
  const anna = await server.account()
  const write = vi.spyOn(server.app.db, 'write')
  const request = () => anna.get('/api/user/account')
  const login = () => anna.connect()
  for (const [language, use] of [
    ['en', request],
    ['zh', login],
    ['en', login],
    ['zh', request],
  ] as const) {
    anna.language = language
    await use()
    expect(await findLanguage(server.app.db.read, anna.id)).toBe(language)
    write.mockClear()
    await use()
    expect(write).not.toHaveBeenCalled()
  }
  write.mockRestore()
})

test('accounts keep the language that earlier versions stored with their orders', async () => {
  await server.app.db.write(async tx => {
    await sql`create table "earlierOrders" ("accountId" text, language text not null)`.execute(tx)
    await sql`insert into "earlierOrders" values ('anna', 'en'), ('anna', 'en'), ('ben', 'zh')`.execute(tx)
    await moveLanguages(tx as unknown as Schema, 'earlierOrders')
    await sql`insert into "earlierOrders" ("accountId") values ('carl')`.execute(tx)
    expect(await Promise.all(['anna', 'ben', 'carl'].map(account => findLanguage(tx, account)))).toEqual(['en', 'zh', 'zh'])
  })
})
