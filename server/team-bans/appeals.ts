import { type BanAppealReason, BanAppealStatus, type TeamBanAppeal } from '#common/ban-appeals.ts'
import { formatChinaTime } from '#common/china-time.ts'
import { ImCode } from '#common/im/codes.ts'
import type { ListPage } from '#common/pages.ts'
import { refusals } from '#common/refusals.ts'
import type { App } from '#server/core/app.ts'
import type { Defaulted, Reader, Tx } from '#server/core/database.ts'
import { type PageQuery, pageOf } from '#server/core/pages.ts'
import { refuse } from '#server/core/refusal.ts'
import { autoId, createTable, type Migrations } from '#server/core/tables.ts'
import { readableAddress } from '#server/files/addresses.ts'
import { requireOwnFiles } from '#server/files/store.ts'
import { requireTeam } from '#server/teams/rights.ts'

/** An appeal by the owner of a banned team. */
interface BanAppealRow {
  id: number
  teamId: string
  accountId: string
  reasonCode: BanAppealReason
  statement: string
  note: string
  /** URLs of pictures, as JSON. */
  attachments: string
  status: BanAppealStatus
  rejectReason: string
  createdAt: number
  processedAt: number | null
}
declare module '#server/core/database.ts' {
  interface Tables {
    banAppeals: Defaulted<BanAppealRow, 'id' | 'status' | 'rejectReason'>
  }
}

export const banAppealTables: Migrations = {
  'ban appeals': db =>
    createTable(
      db,
      'banAppeals',
      {
        id: autoId,
        teamId: 'text',
        accountId: 'text',
        reasonCode: 'text',
        statement: 'text',
        note: 'text',
        attachments: 'text',
        status: { default: BanAppealStatus.waiting },
        rejectReason: { default: '' },
        createdAt: 'number',
        processedAt: 'number?',
      },
      { indexes: { banAppealsByAccount: ['accountId'], banAppealsByTeam: ['teamId', 'status'], banAppealsByStatus: ['status'] } },
    ),
}

const { waiting, approved, returned, withdrawn } = BanAppealStatus

type Appeal = Pick<BanAppealRow, 'teamId' | 'reasonCode' | 'statement' | 'note'> & { attachments: readonly string[] }

export async function submitBanAppeal(tx: Tx, accountId: string, { attachments, ...appeal }: Appeal): Promise<BanAppealRow> {
  const team = await requireTeam(tx, appeal.teamId)
  if (team.ownerId !== accountId) refuse(['仅群主可发起申诉', 'Only the owner of the group can appeal'], ImCode.noTeamRight)
  if (!team.bannedAt) refuse(['该群没有被封禁', 'This group is not banned'])
  const open = await tx.selectFrom('banAppeals').select('id').where('teamId', '=', team.id).where('status', '=', waiting).executeTakeFirst()
  if (open) refuse(['已有一条申诉在等待审核', 'An appeal for this group is being looked at already'])
  await requireOwnFiles(tx, accountId, attachments)
  return tx
    .insertInto('banAppeals')
    .values({ ...appeal, accountId, attachments: JSON.stringify(attachments), createdAt: tx.now })
    .returningAll()
    .executeTakeFirstOrThrow()
}

function appeals(db: Reader) {
  return db.selectFrom('banAppeals').innerJoin('teams', 'teams.id', 'banAppeals.teamId').selectAll('banAppeals').select('teams.name as teamName')
}

export function banAppealsOf(app: App, accountId: string, query: PageQuery): Promise<ListPage<TeamBanAppeal>> {
  const own = appeals(app.db.read).where('accountId', '=', accountId)
  return pageOf(own, query, rows => rows.map(row => showAppeal(app, row)), { by: 'banAppeals.id' })
}

function showAppeal(app: App, row: BanAppealRow & { teamName: string }): TeamBanAppeal {
  const { id, teamId, teamName, reasonCode, statement, note, attachments, status, rejectReason, createdAt, processedAt } = row
  return {
    id: String(id),
    appealType: 'group_ban',
    teamId,
    teamName,
    reasonCode,
    userStatement: statement,
    contextNote: note,
    attachments: JSON.parse(attachments).map((address: string) => readableAddress(app, address)),
    status,
    createTime: formatChinaTime(createdAt),
    ...(rejectReason ? { rejectReason } : {}),
    ...(processedAt ? { processTime: formatChinaTime(processedAt) } : {}),
  }
}

/** Only appeals without a decision can change, so that each one is decided once. */
const undecided = (tx: Tx) => tx.updateTable('banAppeals').where('status', '=', waiting)

const refuseDecided = () => refuse(refusals.appealDecided)

export async function withdrawBanAppeal(tx: Tx, accountId: string, id: number): Promise<void> {
  const [own] = await undecided(tx).set({ status: withdrawn }).where('id', '=', id).where('accountId', '=', accountId).returning('id').execute()
  if (!own) refuseDecided()
}

export async function returnBanAppeal(tx: Tx, id: number, rejectReason: string): Promise<void> {
  const [open] = await undecided(tx).set({ status: returned, rejectReason, processedAt: tx.now }).where('id', '=', id).returning('id').execute()
  if (!open) refuseDecided()
}

export async function approveBanAppeals(tx: Tx, teamId: string): Promise<void> {
  await undecided(tx).set({ status: approved, processedAt: tx.now }).where('teamId', '=', teamId).execute()
}

export async function teamOfOpenAppeal(db: Reader, id: number): Promise<string> {
  const appeal = await db.selectFrom('banAppeals').select('teamId').where('id', '=', id).where('status', '=', waiting).executeTakeFirst()
  return appeal?.teamId ?? refuseDecided()
}

/** Appeals without a decision, oldest first. */
export async function openBanAppeals(app: App, tx: Tx): Promise<TeamBanAppeal[]> {
  const rows = await appeals(tx).where('status', '=', waiting).orderBy('banAppeals.id').execute()
  return rows.map(row => showAppeal(app, row))
}
