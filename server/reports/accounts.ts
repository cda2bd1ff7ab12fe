import { z } from 'zod'
import { formatChinaTime } from '#common/china-time.ts'
import type { ListPage } from '#common/pages.ts'
import { refusals } from '#common/refusals.ts'
import { type AccountReport, type ReportReceipt, ReportStatus, reportLimits } from '#common/reports.ts'
import { inLanguage, type Language } from '#common/text.ts'
import type { App } from '#server/core/app.ts'
import type { Reader, Tx } from '#server/core/database.ts'
import { type PageQuery, pageOf } from '#server/core/pages.ts'
import { refuse } from '#server/core/refusal.ts'
import { Id, RowNumber } from '#server/core/schemas.ts'
import { ownPictures, readableAddress } from '#server/files/addresses.ts'
import { AccountStatus } from '#server/people/standing.ts'
import { requireTeam } from '#server/teams/rights.ts'
import { copyMessages, type MessageCopy } from './message-copies.ts'
import { requireReason } from './reasons.ts'
import { NewReport, type ReportRow, reportsOf, submitReport } from './reports.ts'

export const NewAccountReport = NewReport.extend({
  targetType: z.enum(['user', 'team']),
  targetId: Id,
  images: ownPictures('report', reportLimits.pictures),
  chatMsgIds: z.array(RowNumber).max(reportLimits.messages).default([]),
})

/** Evidence is required: messages, which the server copies from its database, or uploaded pictures. */
export async function reportAccount(
  app: App,
  tx: Tx,
  accountId: string,
  report: z.output<typeof NewAccountReport>,
  language: Language,
): Promise<ReportReceipt> {
  const { type, content, targetType: kind, targetId, images: pictures, chatMsgIds } = report
  if (pictures.length + chatMsgIds.length === 0) refuse(['请至少选一项证据', 'Please add something that shows it'])
  const accused = await (kind === 'team' ? findTeam(tx, targetId) : findPerson(tx, targetId))
  if (accused.accusedId === accountId) refuse(['不能举报自己', 'You cannot report yourself'])
  const messages = await copyMessages(tx, accountId, chatMsgIds)
  return submitReport(tx, { ...accused, accountId, kind, content, reason: requireReason(app.log, type), messages, pictures }, language)
}

/** Does not search by phone number, so that a report cannot reveal whose number it is. */
async function findPerson(db: Reader, number: string) {
  const find = (column: 'id' | 'prettyNumber') =>
    db
      .selectFrom('users')
      .select(['id', 'name', 'sign', 'avatar'])
      .where(column, '=', number)
      .where('status', '!=', AccountStatus.cancelled)
      .executeTakeFirst()
  const { id, name, sign, avatar } = (await find('id')) ?? (await find('prettyNumber')) ?? refuse(refusals.noAccount)
  return { targetId: id, accusedId: id, evidence: [name, sign, avatar] }
}

async function findTeam(db: Reader, teamId: string) {
  const { id, ownerId, name, intro, avatar } = await requireTeam(db, teamId)
  return { targetId: id, accusedId: ownerId, evidence: [name, intro, avatar] }
}

export function accountReportsOf(app: App, accountId: string, query: PageQuery, language: Language): Promise<ListPage<AccountReport>> {
  return pageOf(reportsOf(app.db.read, accountId, ['user', 'team']), query, rows => rows.map(row => show(app, row, language)))
}

function show(app: App, row: ReportRow, language: Language): AccountReport {
  const [targetName = ''] = JSON.parse(row.evidence) as string[]
  const messages = JSON.parse(row.messages) as MessageCopy[]
  return {
    reportId: String(row.id),
    type: row.reason,
    typeName: inLanguage(JSON.parse(row.reasonName), language),
    targetType: row.kind === 'team' ? 'team' : 'user',
    targetId: row.targetId,
    targetName,
    content: row.content,
    images: (JSON.parse(row.pictures) as string[]).map(address => readableAddress(app, address)),
    chatCount: messages.length,
    chatTexts: messages.slice(0, 5).map(({ text }) => text.slice(0, 50)),
    status: statusOf(row),
    createTime: formatChinaTime(row.createdAt),
    ...(row.processedAt ? { processTime: formatChinaTime(row.processedAt) } : {}),
    ...(row.remark ? { result: row.remark } : {}),
  }
}

function statusOf({ status, openedAt }: ReportRow): AccountReport['status'] {
  if (status === ReportStatus.waiting) return openedAt ? 'processing' : 'pending'
  return status === ReportStatus.upheld ? 'resolved' : 'rejected'
}
