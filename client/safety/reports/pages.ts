import { isPerson } from '#common/accounts.ts'
import type { ConversationId } from '#common/im/records.ts'
import type { NewAccountReport } from '#common/reports.ts'
import { session } from '#im/session.ts'
import { definePage } from '#ui/navigation.tsx'

export interface ReportPageProps {
  targetType: NewAccountReport['targetType']
  /** If missing, the person enters the target's number. */
  targetId?: string
  /** The chat whose messages can be used as evidence. By default, the chat with the target. */
  chat?: ConversationId
}

export const reportPage = definePage<ReportPageProps>('report', () => import(`./report-page.tsx`))
export const myReportsPage = definePage('my-reports', () => import(`./my-reports-page.tsx`))

/** False for the person's own account, for AI users and for service accounts. */
export const mayBeReported = (accountId: string): boolean => accountId !== session.accountId && isPerson(accountId)
