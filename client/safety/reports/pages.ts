import type { NewAccountReport } from '#common/reports.ts'
import { definePage } from '#ui/navigation.tsx'

/** Without a target, its number is asked for. */
export const reportPage = definePage<{ targetType: NewAccountReport['targetType']; targetId?: string }>('report', () => import(`./report-page.tsx`))
export const myReportsPage = definePage('my-reports', () => import(`./my-reports-page.tsx`))
