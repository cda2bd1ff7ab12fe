import type { Payable, PlacedOrder } from './cashier.ts'
import type { Asset } from './ledger.ts'

/** What people do that tasks can ask for. The service sees it happen: nobody claims anything. */
export const taskKinds = ['checkIn', 'advert', 'post', 'comment', 'share', 'profile', 'realName'] as const
export type TaskKind = (typeof taskKinds)[number]

/** Pages that a task can lead to. */
export const taskPages = ['circle', 'circle/create', 'profile', 'realname', 'auto_task_card'] as const
export type TaskPage = (typeof taskPages)[number]

export interface Task {
  taskId: string
  kind: TaskKind
  rewardLine: Asset
  /** For each time, with what makes this account faster. */
  reward: number
  title: string
  /** In place of what it brings. */
  description?: string
  /** Today; of what is done once, at any time. */
  completedCount: number
  dailyLimit: number
  /** A `TaskPage`, or a web page. */
  deepLink?: string
  buttonText?: string
}

export interface TaskList {
  tasks: readonly Task[]
  todayGainedCoin: number
  todayGainedExp: number
  autoTaskCardActive: boolean
}

/** Days begin at midnight in China. */
export interface CheckInStatus {
  todayChecked: boolean
  continuousDays: number
}

/** A task card for some days. */
export interface TaskCard {
  tierCode: string
  name: string
  remark: string
  /** Paid in Pevo. */
  cents: number
  days: number
}

export interface TaskCardStatus {
  active: boolean
  /** "2026-03-07 12:00:00" in China; "" when there is none. */
  expireTime: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/welfare/tasks'(): TaskList
    'GET /api/check-in/status'(): CheckInStatus
    'POST /api/check-in'(): { rewardCoins: number; continuousDays: number }
    /** Without the free one once the account has had it. */
    'GET /api/welfare/auto-task-card/tiers'(): TaskCard[]
    'GET /api/welfare/auto-task-card/status'(): TaskCardStatus
    'POST /api/welfare/auto-task-card/buy-coin'(input: { tierCode: string } & Payable<'coin'>): PlacedOrder
  }
}
