import type { ListPage, PageQuery } from './pages.ts'

/** Reasons that a team's owner can give for an appeal against the team's ban. */
export const banAppealReasons = ['spam', 'harassment', 'inappropriate', 'false_positive', 'other'] as const
export type BanAppealReason = (typeof banAppealReasons)[number]

export const banAppealLimits = { statement: 500, note: 200, pictures: 5 } as const

export const BanAppealStatus = { waiting: 0, approved: 1, returned: 2, withdrawn: 3 } as const
export type BanAppealStatus = (typeof BanAppealStatus)[keyof typeof BanAppealStatus]

/** An appeal against the ban of a team. Times in China, such as "2026-03-07 12:00:00". */
export interface TeamBanAppeal {
  id: string
  appealType: 'group_ban'
  teamId: string
  teamName: string
  reasonCode: BanAppealReason
  userStatement: string
  contextNote: string
  attachments: string[]
  status: BanAppealStatus
  rejectReason?: string
  createTime: string
  processTime?: string
}

export interface TeamBanAppealRequest {
  appeal_type: 'group_ban'
  target_id: string
  reason_code: BanAppealReason
  user_statement: string
  attachments?: string[]
  context_note?: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'POST /api/team/ban-appeal/submit'(request: TeamBanAppealRequest): { appealId: string; status: BanAppealStatus; createTime: string }
    /** Newest first. */
    'GET /api/team/ban-appeal/list'(query: PageQuery): ListPage<TeamBanAppeal>
    /** Withdraws the appeal, which stays in the list. */
    'DELETE /api/team/ban-appeal/:appealId'(): void
  }
}
