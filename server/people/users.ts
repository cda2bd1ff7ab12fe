import { randomInt } from 'node:crypto'
import { type Kysely, sql } from 'kysely'
import { serviceAccounts } from '#common/accounts.ts'
import type { User, UserExtension } from '#common/im/records.ts'
import { readJsonRecord } from '#common/lenient.ts'
import type { Defaulted, Reader, Tables, Tx } from '#server/core/database.ts'
import { anyOf } from '#server/core/statement.ts'
import { addColumns, createTable, type Migrations } from '#server/core/tables.ts'
import { badgeColumns, badgesOf, type Standing } from './standing.ts'

export interface UserRow extends Standing {
  id: string
  /** Null after the account was deleted, so that the number can be registered again. */
  phone: string | null
  passwordHash: string
  name: string
  /** URL of an uploaded picture, or "". */
  avatar: string
  sign: string
  gender: 0 | 1 | 2
  email: string
  /** yyyy-MM-dd, or "". */
  birthday: string
  /** JSON with profile data that the app stores. The service adds the badges when it sends the record. */
  extension: string
  /** When the owner asked to delete the account. Null if no deletion is pending. */
  cancelAskedAt: number | null
  createdAt: number
  updatedAt: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    users: Defaulted<
      UserRow,
      | 'avatar'
      | 'sign'
      | 'gender'
      | 'email'
      | 'birthday'
      | 'extension'
      | 'status'
      | 'bannedUntil'
      | 'banReason'
      | 'silentUntil'
      | 'vipGiven'
      | 'level'
      | 'realName'
      | 'prettyTier'
    >
  }
}

export const userTables: Migrations = {
  users: db =>
    createTable(
      db,
      'users',
      {
        id: 'text',
        phone: 'text?',
        passwordHash: 'text',
        name: 'text',
        avatar: { default: '' },
        sign: { default: '' },
        gender: { default: 0 },
        email: { default: '' },
        birthday: { default: '' },
        extension: { default: '{}' },
        status: { default: 0 },
        vipUntil: 'number?',
        cancelAskedAt: 'number?',
        createdAt: 'number',
        updatedAt: 'number',
      },
      { key: ['id'], unique: { usersByPhone: ['phone'] }, indexes: { usersByCancellation: ['cancelAskedAt'] } },
    ),
  'service accounts': async db => {
    const at = Date.now()
    const own = { passwordHash: '', createdAt: at, updatedAt: at }
    await (db as Kysely<Tables>)
      .insertInto('users')
      .values([
        { ...own, id: serviceAccounts.system, name: '系统消息' },
        { ...own, id: serviceAccounts.support, name: 'Tovrel客服' },
      ])
      .execute()
  },
  standing: db =>
    addColumns(
      db,
      'users',
      {
        bannedUntil: { default: 0 },
        banReason: { default: '' },
        level: { default: 1 },
        realName: { default: '' },
        prettyNumber: 'text?',
        prettyTier: { default: 0 },
      },
      { unique: { usersByPrettyNumber: ['prettyNumber'] }, indexes: { usersByVipEnd: ['vipUntil'], usersByBanEnd: ['status', 'bannedUntil'] } },
    ),
  'silent accounts': db => addColumns(db, 'users', { silentUntil: { default: 0 } }),
  'time as a VIP': async db => {
    await addColumns(db, 'users', { vipGiven: { default: 0 } })
    // The database does not say since when an account has been a VIP, so the VIP time of existing accounts counts from now.
    const now = Date.now()
    await sql`update users set "vipGiven" = "vipUntil" - ${now} where "vipUntil" > ${now}`.execute(db)
  },
}

export function findUser(db: Reader, id: string): Promise<UserRow | undefined> {
  return db.selectFrom('users').selectAll().where('id', '=', id).executeTakeFirst()
}

export function findUserByPhone(db: Reader, phone: string): Promise<UserRow | undefined> {
  return db.selectFrom('users').selectAll().where('phone', '=', phone).executeTakeFirst()
}

export function findUsers(db: Reader, ids: readonly string[]): Promise<UserRow[]> {
  if (ids.length === 0) return Promise.resolve([])
  return db.selectFrom('users').selectAll().where('id', 'in', anyOf(db, ids)).execute()
}

/** Finds an account by its phone number, its account number, or the special number that it has bought. */
export async function findUserByNumber(db: Reader, number: string): Promise<UserRow | undefined> {
  const byPrettyNumber = () => db.selectFrom('users').selectAll().where('prettyNumber', '=', number).executeTakeFirst()
  return (await findUserByPhone(db, number)) ?? (await findUser(db, number)) ?? (await byPrettyNumber())
}

/** Returns nine random digits that no account uses as a number. */
async function chooseAccountId(tx: Tx): Promise<string> {
  for (;;) {
    const id = String(randomInt(200_000_000, 1_000_000_000))
    if (!(await findUserByNumber(tx, id))) return id
  }
}

export type NewUser = Pick<UserRow, 'phone' | 'passwordHash' | 'name'> & Partial<UserRow>

export async function createUser(tx: Tx, user: NewUser): Promise<UserRow> {
  return tx
    .insertInto('users')
    .values({ id: user.id ?? (await chooseAccountId(tx)), createdAt: tx.now, updatedAt: tx.now, ...user })
    .returningAll()
    .executeTakeFirstOrThrow()
}

/** How the person who gets the record is related to the account. Only the account itself gets its email and phone number. */
export interface Viewer {
  as: 'self' | 'friend' | 'stranger'
  now: number
}

/** Columns that other people see. Lists load only these, because loading all columns takes twice as long. */
export const shownColumns = [
  'id',
  'name',
  'avatar',
  'sign',
  'gender',
  'birthday',
  'extension',
  'createdAt',
  'updatedAt',
  ...badgeColumns,
] as const satisfies (keyof UserRow)[]

/** Omits the fields that the viewer may not see. */
export function showUser(user: Pick<UserRow, (typeof shownColumns)[number]> & Partial<UserRow>, { as, now }: Viewer): User {
  const extension: UserExtension = { ...readJsonRecord(user.extension), ...badgesOf(user, now) }
  return {
    accountId: user.id,
    name: user.name,
    avatar: user.avatar,
    sign: user.sign,
    gender: user.gender,
    birthday: user.birthday,
    serverExtension: JSON.stringify(extension),
    createTime: user.createdAt,
    updateTime: user.updatedAt,
    ...(as === 'self' ? { email: user.email, mobile: user.phone ?? '', vipUntil: user.vipUntil ?? 0 } : {}),
  }
}
