import { isPerson } from '#common/accounts.ts'
import type { ConversationId } from '#common/im/records.ts'
import type { NewAccountReport } from '#common/reports.ts'
import { session } from '#im/session.ts'
import { definePage } from '#ui/navigation.tsx'

export interface ReportPageProps {
  targetType: NewAccountReport['targetType']
  /** Without one, its number is asked for. */
  targetId?: string
  /** Where messages prove it; by default the chat with the target. */
  chat?: ConversationId
}

export const reportPage = definePage<ReportPageProps>('report', () => import(`./report-page.tsx`))
export const myReportsPage = definePage('my-reports', () => import(`./my-reports-page.tsx`))

/** Other people. */
export const mayBeReported = (accountId: string): boolean => accountId !== session.accountId && isPerson(accountId)
