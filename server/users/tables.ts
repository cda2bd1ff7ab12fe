import type { Kysely } from 'kysely'
import { serviceAccounts } from '#common/accounts.ts'
import type { Defaulted, Tables } from '#server/core/database.ts'
import type { Module } from '#server/core/module.ts'

export const AccountStatus = { normal: 0, frozen: 1, banned: 2, cancelled: 3 } as const
export type AccountStatus = (typeof AccountStatus)[keyof typeof AccountStatus]

export interface UserRow {
  id: string
  /** Free again after a cancellation. */
  phone: string | null
  passwordHash: string
  name: string
  /** Address of an own upload, or "". */
  avatar: string
  sign: string
  gender: 0 | 1 | 2
  email: string
  /** yyyy-MM-dd, or "". */
  birthday: string
  /** JSON: what the account itself keeps in its profile; the service adds its own marks when it shows it. */
  extension: string
  status: AccountStatus
  vipUntil: number | null
  /** Set while a cancellation waits. */
  cancelAskedAt: number | null
  createdAt: number
  updatedAt: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    users: Defaulted<UserRow, 'avatar' | 'sign' | 'gender' | 'email' | 'birthday' | 'extension' | 'status'>
  }
}

export const userTables: NonNullable<Module['migrations']> = {
  users: async db => {
    await db.schema
      .createTable('users')
      .addColumn('id', 'text', column => column.primaryKey())
      .addColumn('phone', 'text', column => column.unique())
      .addColumn('passwordHash', 'text', column => column.notNull())
      .addColumn('name', 'text', column => column.notNull())
      .addColumn('avatar', 'text', column => column.notNull().defaultTo(''))
      .addColumn('sign', 'text', column => column.notNull().defaultTo(''))
      .addColumn('gender', 'integer', column => column.notNull().defaultTo(0))
      .addColumn('email', 'text', column => column.notNull().defaultTo(''))
      .addColumn('birthday', 'text', column => column.notNull().defaultTo(''))
      .addColumn('extension', 'text', column => column.notNull().defaultTo('{}'))
      .addColumn('status', 'integer', column => column.notNull().defaultTo(0))
      .addColumn('vipUntil', 'bigint')
      .addColumn('cancelAskedAt', 'bigint')
      .addColumn('createdAt', 'bigint', column => column.notNull())
      .addColumn('updatedAt', 'bigint', column => column.notNull())
      .execute()
    await db.schema.createIndex('usersByCancellation').on('users').column('cancelAskedAt').execute()
  },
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
}
