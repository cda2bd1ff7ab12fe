import type { ListPage, PositionQuery } from './pages.ts'

/** `messages`: with those that stand on the screenshots. */
export const reportLimits = { content: 200, messages: 300, pictures: 5 } as const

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

/** What somebody says of a person or a team. */
export interface NewAccountReport {
  /** Id of its reason. */
  type: string
  targetType: 'user' | 'team'
  /** Whatever number people know an account by, but no phone number; or that of a team. */
  targetId: string
  content: string
  /** Own uploads. */
  images?: string[]
  /** `messageServerId` of messages that the account sees itself. */
  chatMsgIds?: string[]
}

/** The same as whoever made it reads it. Times are those of China, "2026-03-07 12:00:00". */
export interface AccountReport {
  reportId: string
  type: string
  typeName: string
  targetType: 'user' | 'team'
  targetId: string
  /** As it was called then. */
  targetName: string
  content: string
  images: readonly string[]
  /** How many messages came with it, and how the first ones begin. */
  chatCount: number
  chatTexts: readonly string[]
  /** processing: the operator is looking at it. */
  status: 'pending' | 'processing' | 'resolved' | 'rejected'
  createTime: string
  processTime?: string
  /** What the operator says to it. */
  result?: string
}

/** Everybody reads that the rules hold, and nobody whom it was about. */
export interface TodayBan {
  id: string
  /** The account's number without its middle. */
  account: string
  /** What was done, in a word. */
  type: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** For posts, people and teams. */
    'GET /api/report/types'(): { types: ReportReason[] }
    'POST /api/report/submit'(report: NewAccountReport): ReportReceipt
    /** Own ones of people and teams, newest first. */
    'GET /api/report/list'(query: PositionQuery): ListPage<AccountReport>
    /** Those of today that still hold. */
    'GET /api/report/today-bans'(query: PositionQuery): ListPage<TodayBan>
  }
}
