import { isServiceAccount } from '#common/accounts.ts'
import { isAiAccount } from '#common/ai.ts'
import type { NewAccountReport } from '#common/reports.ts'
import { session } from '#im/session.ts'
import { definePage } from '#ui/navigation.tsx'

/** Without a target, its number is asked for. */
export const reportPage = definePage<{ targetType: NewAccountReport['targetType']; targetId?: string }>('report', () => import(`./report-page.tsx`))
export const myReportsPage = definePage('my-reports', () => import(`./my-reports-page.tsx`))

/** Other people. */
export const mayBeReported = (accountId: string): boolean =>
  accountId !== session.accountId && !isAiAccount(accountId) && !isServiceAccount(accountId)
