import { z } from 'zod'
import { shownChinaTime } from '#common/china-time.ts'
import { ReportStatus } from '#common/reports.ts'
import { inLanguage } from '#common/text.ts'
import type { Commands } from '#server/core/commands.ts'
import type { Module } from '#server/core/module.ts'
import { languageOf } from '#server/core/routes.ts'
import { Days, RowNumber } from '#server/core/schemas.ts'
import { reasons } from './reasons.ts'
import { decideReport, forgetReporter, type ReportRow, reportTables, waitingReports } from './reports.ts'

/** People report what should not be there, and the operator decides. */
export const reports: Module = {
  migrations: reportTables,
  personal: ['reports.accountId'],
  start(app) {
    reasons.content(app.log)
    app.events.on('accountCancelled', (tx, { accountId }) => forgetReporter(tx, accountId))
  },
  routes(route) {
    route.on('GET /api/report/types', undefined, async (_, { app, request }) => {
      const language = languageOf(request)
      const types = reasons.content(app.log).map(({ id, name, description }) => ({
        id,
        name: inLanguage(name, language),
        description: inLanguage(description, language),
      }))
      return { types }
    })
  },
  commands,
}

function commands(on: Commands): void {
  const Decision = z.object({ number: RowNumber, remark: z.string() })
  on('reports', 'lists the reports that wait for a decision', z.object({}), async (tx, { app }) => {
    const waiting = await waitingReports(tx)
    return waiting.length > 0 ? waiting.map(report => describe(report, `http://localhost:${app.settings.port}`)) : 'No report is waiting'
  })
  on(
    'report <number> accept <days> <remark>',
    'takes away what was reported, and for so many days all posts and comments of whoever made it; who reported it reads the remark',
    Decision.extend({ days: Days }),
    async (tx, { input: { number, days, remark } }) => {
      await decideReport(tx, number, { status: ReportStatus.upheld, remark }, days)
      return `Report ${number} is accepted`
    },
  )
  on('report <number> refuse <remark>', 'leaves everything as it is', Decision, async (tx, { input: { number, remark } }) => {
    await decideReport(tx, number, { status: ReportStatus.refused, remark })
    return `Report ${number} is refused`
  })
}

function describe({ id, createdAt, kind, targetId, accusedId, reason, content, evidence }: ReportRow, server: string): string {
  const reported = (JSON.parse(evidence) as string[]).map(line => (line.startsWith('/files/') ? server + line : line))
  return [`${id}  ${shownChinaTime(createdAt)}  ${kind} ${targetId} of ${accusedId}  ${reason}: ${content}`, ...reported].filter(Boolean).join('\n')
}
