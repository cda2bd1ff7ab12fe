import { createHash, randomBytes } from 'node:crypto'
import type { Generated } from 'kysely'
import type { Reader, Tx } from './database.ts'
import type { Module } from './module.ts'

/** Web and phone are kinds: an account has one device of each signed in. */
export type DeviceKind = 'web' | 'phone' | 'desktop'

interface SessionRow {
  id: Generated<number>
  tokenHash: string
  imTokenHash: string
  accountId: string
  deviceId: string
  deviceKind: DeviceKind
  expiresAt: number
}
declare module './database.ts' {
  interface Tables {
    sessions: SessionRow
  }
}

export interface Session {
  id: number
  accountId: string
  deviceId: string
  deviceKind: DeviceKind
}

export const sessions: Module = {
  migrations: {
    sessions: async db => {
      await db.schema
        .createTable('sessions')
        .addColumn('id', 'integer', column => column.primaryKey().autoIncrement())
        .addColumn('tokenHash', 'text', column => column.notNull().unique())
        .addColumn('imTokenHash', 'text', column => column.notNull().unique())
        .addColumn('accountId', 'text', column => column.notNull())
        .addColumn('deviceId', 'text', column => column.notNull())
        .addColumn('deviceKind', 'text', column => column.notNull())
        .addColumn('expiresAt', 'bigint', column => column.notNull())
        .execute()
      await db.schema.createIndex('sessionsByAccount').on('sessions').column('accountId').execute()
    },
  },
}

const lifetime = 30 * 24 * 3600_000
const renewAfter = 24 * 3600_000
const columns = ['id', 'accountId', 'deviceId', 'deviceKind', 'expiresAt'] as const

const hash = (token: string) => createHash('sha256').update(token).digest('base64url')

export interface NewSession {
  token: string
  imToken: string
  expiresAt: number
}

/** Only hashes are kept, so the database opens no session. */
export async function openSession(tx: Tx, device: Omit<Session, 'id'>): Promise<NewSession> {
  const token = randomBytes(32).toString('base64url')
  const imToken = randomBytes(32).toString('base64url')
  const expiresAt = tx.now + lifetime
  await tx
    .insertInto('sessions')
    .values({ ...device, tokenHash: hash(token), imTokenHash: hash(imToken), expiresAt })
    .execute()
  return { token, imToken, expiresAt }
}

export function findSession(db: Reader, token: string, now: number) {
  return db.selectFrom('sessions').select(columns).where('tokenHash', '=', hash(token)).where('expiresAt', '>', now).executeTakeFirst()
}

export function findImSession(db: Reader, imToken: string, now: number) {
  return db.selectFrom('sessions').select(columns).where('imTokenHash', '=', hash(imToken)).where('expiresAt', '>', now).executeTakeFirst()
}

/** A session in use does not end; once a day is often enough to write that down. */
export function needsRenewal(session: { expiresAt: number }, now: number): boolean {
  return session.expiresAt < now + lifetime - renewAfter
}

export async function renewSession(tx: Tx, id: number): Promise<void> {
  await tx
    .updateTable('sessions')
    .set({ expiresAt: tx.now + lifetime })
    .where('id', '=', id)
    .execute()
}

/** Neither of its tokens opens anything from now on. */
export async function endSession(tx: Tx, id: number): Promise<void> {
  await tx.deleteFrom('sessions').where('id', '=', id).execute()
}
