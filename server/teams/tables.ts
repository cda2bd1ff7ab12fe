import type { Defaulted } from '#server/core/database.ts'
import type { Module } from '#server/core/module.ts'

/** The mode columns have the values of `Team` in common/im/records.ts. */
export interface TeamRow {
  id: string
  name: string
  avatar: string
  intro: string
  announcement: string
  ownerId: string
  memberLimit: number
  joinMode: 0 | 1 | 2
  agreeMode: 0 | 1
  inviteMode: 0 | 1
  updateInfoMode: 0 | 1
  updateExtensionMode: 0 | 1
  chatBannedMode: 0 | 1 | 2
  /** JSON. */
  extension: string
  createdAt: number
  updatedAt: number
  dismissedAt: number | null
  /** A banned team accepts nothing. */
  bannedAt: number | null
}

/** Who is in a team now; who left has no row. */
export interface TeamMemberRow {
  teamId: string
  accountId: string
  /** See `MemberRole`. */
  role: 0 | 1 | 2
  nick: string
  chatBanned: 0 | 1
  inviterId: string
  joinedAt: number
  updatedAt: number
}

/** Somebody asks to join or asks others to, or says no to that. */
export interface TeamJoinActionRow {
  id: number
  teamId: string
  /** See `JoinActionType` and `JoinActionStatus`. */
  type: 0 | 1 | 2 | 3
  status: 0 | 1 | 2 | 3
  /** Who would be the new member. */
  joinerId: string
  fromId: string
  /** "" for an application: it is for everybody who manages the team at the time. */
  toId: string
  postscript: string
  at: number
  updatedAt: number
}

/** Up to here the account has emptied its list of join actions. */
interface ClearedJoinActionsRow {
  accountId: string
  upTo: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    teams: Defaulted<
      TeamRow,
      | 'avatar'
      | 'intro'
      | 'announcement'
      | 'joinMode'
      | 'agreeMode'
      | 'inviteMode'
      | 'updateInfoMode'
      | 'updateExtensionMode'
      | 'chatBannedMode'
      | 'extension'
    >
    teamMembers: Defaulted<TeamMemberRow, 'role' | 'nick' | 'chatBanned' | 'inviterId'>
    teamJoinActions: Defaulted<TeamJoinActionRow, 'id'>
    clearedTeamJoinActions: ClearedJoinActionsRow
  }
}

export const teamTables: NonNullable<Module['migrations']> = {
  teams: async db => {
    await db.schema
      .createTable('teams')
      .addColumn('id', 'text', column => column.primaryKey())
      .addColumn('name', 'text', column => column.notNull())
      .addColumn('avatar', 'text', column => column.notNull().defaultTo(''))
      .addColumn('intro', 'text', column => column.notNull().defaultTo(''))
      .addColumn('announcement', 'text', column => column.notNull().defaultTo(''))
      .addColumn('ownerId', 'text', column => column.notNull())
      .addColumn('memberLimit', 'integer', column => column.notNull())
      .addColumn('joinMode', 'integer', column => column.notNull().defaultTo(0))
      .addColumn('agreeMode', 'integer', column => column.notNull().defaultTo(1))
      .addColumn('inviteMode', 'integer', column => column.notNull().defaultTo(0))
      .addColumn('updateInfoMode', 'integer', column => column.notNull().defaultTo(0))
      .addColumn('updateExtensionMode', 'integer', column => column.notNull().defaultTo(0))
      .addColumn('chatBannedMode', 'integer', column => column.notNull().defaultTo(0))
      .addColumn('extension', 'text', column => column.notNull().defaultTo('{}'))
      .addColumn('createdAt', 'bigint', column => column.notNull())
      .addColumn('updatedAt', 'bigint', column => column.notNull())
      .addColumn('dismissedAt', 'bigint')
      .addColumn('bannedAt', 'bigint')
      .execute()
    await db.schema
      .createTable('teamMembers')
      .addColumn('teamId', 'text', column => column.notNull())
      .addColumn('accountId', 'text', column => column.notNull())
      .addColumn('role', 'integer', column => column.notNull().defaultTo(0))
      .addColumn('nick', 'text', column => column.notNull().defaultTo(''))
      .addColumn('chatBanned', 'integer', column => column.notNull().defaultTo(0))
      .addColumn('inviterId', 'text', column => column.notNull().defaultTo(''))
      .addColumn('joinedAt', 'bigint', column => column.notNull())
      .addColumn('updatedAt', 'bigint', column => column.notNull())
      .addPrimaryKeyConstraint('teamMembersKey', ['teamId', 'accountId'])
      .execute()
    await db.schema.createIndex('teamMembersByAccount').on('teamMembers').column('accountId').execute()
  },
  'team join actions': async db => {
    await db.schema
      .createTable('teamJoinActions')
      .addColumn('id', 'integer', column => column.primaryKey().autoIncrement())
      .addColumn('teamId', 'text', column => column.notNull())
      .addColumn('type', 'integer', column => column.notNull())
      .addColumn('status', 'integer', column => column.notNull())
      .addColumn('joinerId', 'text', column => column.notNull())
      .addColumn('fromId', 'text', column => column.notNull())
      .addColumn('toId', 'text', column => column.notNull())
      .addColumn('postscript', 'text', column => column.notNull())
      .addColumn('at', 'bigint', column => column.notNull())
      .addColumn('updatedAt', 'bigint', column => column.notNull())
      .execute()
    await db.schema.createIndex('teamJoinActionsByTeam').on('teamJoinActions').columns(['teamId', 'status']).execute()
    await db.schema.createIndex('teamJoinActionsByReceiver').on('teamJoinActions').column('toId').execute()
    await db.schema.createIndex('teamJoinActionsByAge').on('teamJoinActions').columns(['status', 'at']).execute()
    await db.schema
      .createTable('clearedTeamJoinActions')
      .addColumn('accountId', 'text', column => column.primaryKey())
      .addColumn('upTo', 'integer', column => column.notNull())
      .execute()
  },
}
