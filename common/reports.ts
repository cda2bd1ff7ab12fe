import type { ListPage, PageQuery } from './pages.ts'

/** Limits for one report. `messages` includes the messages that its screenshots show. */
export const reportLimits = { content: 200, messages: 300, pictures: 5 } as const

/** A reason to report something, from the operator's list. */
export interface ReportReason {
  id: string
  name: string
  description: string
}

export const ReportStatus = { waiting: 0, upheld: 1, refused: 2 } as const
export type ReportStatus = (typeof ReportStatus)[keyof typeof ReportStatus]

/** A report, as its author sees it. Times are ISO. */
export interface Report {
  id: string
  /** Id of the reason. */
  type: string
  typeLabel: string
  /** Explanation by the author of the report. */
  content: string
  status: ReportStatus
  statusLabel: string
  createTime: string
  /** This field and the next two are missing until the operator has decided. */
  processResultLabel?: string
  processOpinion?: string
  processTime?: string
  /** Days for which the author of the reported post may not publish, or 0. */
  banDays: number
}

export interface ReportReceipt {
  reportId: string
  status: string
  message: string
  createTime: string
}

/** A report of a person or a team. */
export interface NewAccountReport {
  /** Id of the reason. */
  type: string
  targetType: 'user' | 'team'
  /** Account id, special account number or team id. Phone numbers are not accepted. */
  targetId: string
  content: string
  /** Addresses of pictures that the account has uploaded. */
  images?: string[]
  /** `messageServerId` of messages as evidence. The reporting account must be able to see them. */
  chatMsgIds?: string[]
}

/** A report of a person or a team, as its author sees it. Times in China, such as "2026-03-07 12:00:00". */
export interface AccountReport {
  reportId: string
  type: string
  typeName: string
  targetType: 'user' | 'team'
  targetId: string
  /** Name at the time of the report. */
  targetName: string
  content: string
  images: readonly string[]
  /** Number of messages attached as evidence. `chatTexts`: previews of the first ones. */
  chatCount: number
  chatTexts: readonly string[]
  /** `processing`: the operator has opened the report. */
  status: 'pending' | 'processing' | 'resolved' | 'rejected'
  createTime: string
  processTime?: string
  /** The operator's comment. */
  result?: string
}

/** An entry in the public list of today's bans. It does not reveal the account. */
export interface TodayBan {
  id: string
  /** Account number with a hidden middle. */
  account: string
  /** Name of the violation. */
  type: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Reasons to report a post, a person or a team. */
    'GET /api/report/types'(): { types: ReportReason[] }
    'POST /api/report/submit'(report: NewAccountReport): ReportReceipt
    /** The account's own reports of people and teams, newest first. */
    'GET /api/report/list'(query: PageQuery): ListPage<AccountReport>
    /** Accounts banned today, except those whose ban was lifted. */
    'GET /api/report/today-bans'(query: PageQuery): ListPage<TodayBan>
  }
}
