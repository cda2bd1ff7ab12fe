import { sql } from 'kysely'
import type { Announcement, AnnouncementDraft } from '#common/announcements.ts'
import { TeamNoticeType } from '#common/im/records.ts'
import type { ListPage } from '#common/pages.ts'
import type { Defaulted, Reader, Tx } from '#server/core/database.ts'
import { type PageQuery, pageOf } from '#server/core/pages.ts'
import { refuse } from '#server/core/refusal.ts'
import { autoId, createTable, type Migrations } from '#server/core/tables.ts'
import { memberIds } from '#server/people/membership.ts'
import { teamRecord, writeNotice } from './records.ts'
import { requireMember, requireRight } from './rights.ts'

interface AnnouncementRow extends AnnouncementDraft {
  id: number
  teamId: string
  publisherId: string
  createdAt: number
  updatedAt: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    announcements: Defaulted<AnnouncementRow, 'id'>
  }
}

export const announcementTables: Migrations = {
  announcements: async db => {
    await createTable(
      db,
      'announcements',
      { id: autoId, teamId: 'text', title: 'text', content: 'text', publisherId: 'text', createdAt: 'number', updatedAt: 'number' },
      { indexes: { announcementsByTeam: ['teamId', 'id'] } },
    )
    // Earlier versions stored one announcement, as a text in the row of its team.
    await sql`insert into announcements ("teamId", title, content, "publisherId", "createdAt", "updatedAt")
      select id, announcement, announcement, "ownerId", "updatedAt", "updatedAt" from teams where announcement != ''`.execute(db)
  },
}

function announcements(db: Reader, teamId: string) {
  return db
    .selectFrom('announcements')
    .leftJoin('users', 'users.id', 'announcements.publisherId')
    .selectAll('announcements')
    .select('users.name as publisherName')
    .where('teamId', '=', teamId)
}

function show({ id, publisherId, publisherName, createdAt, updatedAt, ...row }: AnnouncementRow & { publisherName: string | null }): Announcement {
  return {
    ...row,
    id: String(id),
    publisherAccount: publisherId,
    publisherNickname: publisherName ?? '',
    createTime: new Date(createdAt).toISOString(),
    updateTime: new Date(updatedAt).toISOString(),
  }
}

export async function announcementsOf(db: Reader, account: string, teamId: string, query: PageQuery): Promise<ListPage<Announcement>> {
  await requireMember(db, teamId, account)
  return pageOf(announcements(db, teamId), query, rows => rows.map(show), { by: 'announcements.id' })
}

export async function publishAnnouncement(tx: Tx, account: string, teamId: string, draft: AnnouncementDraft): Promise<Announcement> {
  await requireRight(tx, teamId, account, 'manage')
  const row = { ...draft, teamId, publisherId: account, createdAt: tx.now, updatedAt: tx.now }
  const { id } = await tx.insertInto('announcements').values(row).returning('id').executeTakeFirstOrThrow()
  return announceChange(tx, account, teamId, id)
}

export async function changeAnnouncement(tx: Tx, account: string, teamId: string, id: number, draft: AnnouncementDraft): Promise<Announcement> {
  await requireRight(tx, teamId, account, 'manage')
  const [changed] = await tx
    .updateTable('announcements')
    .set({ ...draft, updatedAt: tx.now })
    .where('teamId', '=', teamId)
    .where('id', '=', id)
    .returning('id')
    .execute()
  return changed ? announceChange(tx, account, teamId, id) : refuseDeleted()
}

export async function deleteAnnouncement(tx: Tx, account: string, teamId: string, id: number): Promise<void> {
  await requireRight(tx, teamId, account, 'manage')
  const [deleted] = await tx.deleteFrom('announcements').where('teamId', '=', teamId).where('id', '=', id).returning('id').execute()
  if (!deleted) refuseDeleted()
  await updateNewestAnnouncement(tx, teamId)
}

const refuseDeleted = () => refuse(['公告已被删除', 'This announcement was deleted'])

/** Writes a notice about the new or changed announcement into the chat. */
async function announceChange(tx: Tx, account: string, teamId: string, id: number): Promise<Announcement> {
  const row = await announcements(tx, teamId).where('announcements.id', '=', id).executeTakeFirstOrThrow()
  await updateNewestAnnouncement(tx, teamId)
  await writeNotice(tx, teamId, account, { type: TeamNoticeType.update, targetIds: [], updatedTeamInfo: { announcement: row.title } })
  return show(row)
}

/** Stores the newest announcement with the team, and notifies the members, whose apps then reload the list of announcements. */
async function updateNewestAnnouncement(tx: Tx, teamId: string): Promise<void> {
  const newest = await announcements(tx, teamId).orderBy('announcements.id', 'desc').limit(1).executeTakeFirst()
  await tx
    .updateTable('teams')
    .set({ announcement: newest?.title ?? '', updatedAt: tx.now })
    .where('id', '=', teamId)
    .execute()
  await tx.deliver(await memberIds(tx, teamId), 'onTeamInfoUpdated', { team: await teamRecord(tx, teamId) })
}
