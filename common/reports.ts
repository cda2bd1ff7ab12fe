export const reportLimits = { content: 200 } as const

/** Why somebody reports something; written by the operator. */
export interface ReportReason {
  id: string
  name: string
  description: string
}

export const ReportStatus = { waiting: 0, upheld: 1, refused: 2 } as const
export type ReportStatus = (typeof ReportStatus)[keyof typeof ReportStatus]

/** As whoever made it reads it. Times are ISO. */
export interface Report {
  id: string
  /** Id of its reason. */
  type: string
  typeLabel: string
  /** What they wrote to it. */
  content: string
  status: ReportStatus
  statusLabel: string
  createTime: string
  /** These are there once it is decided. */
  processResultLabel?: string
  processOpinion?: string
  processTime?: string
  /** For so long whoever made it publishes nothing. */
  banDays: number
}

export interface ReportReceipt {
  reportId: string
  status: string
  message: string
  createTime: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/report/types'(): { types: ReportReason[] }
  }
}
