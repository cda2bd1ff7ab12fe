import type { PaymentChoice, PlacedOrder } from './cashier.ts'
import type { Asset } from './ledger.ts'

/** Actions that tasks can reward. The server notices them itself, so nobody can claim a reward for nothing. */
export const taskKinds = ['checkIn', 'advert', 'post', 'comment', 'share', 'profile', 'realName'] as const
export type TaskKind = (typeof taskKinds)[number]

/** Pages that a task can open. */
export const taskPages = ['circle', 'circle/create', 'profile', 'realname', 'auto_task_card'] as const
export type TaskPage = (typeof taskPages)[number]

export interface Task {
  taskId: string
  kind: TaskKind
  rewardLine: Asset
  /** Reward each time the task is done, including bonuses such as that for VIPs. */
  reward: number
  title: string
  /** Shown instead of the reward. */
  description?: string
  /** Times done today. For tasks that can be done only once: times done at all. */
  completedCount: number
  dailyLimit: number
  /** A `TaskPage`, or the address of a website. */
  deepLink?: string
  buttonText?: string
}

export interface TaskList {
  tasks: readonly Task[]
  todayGainedCoin: number
  todayGainedExp: number
  autoTaskCardActive: boolean
}

/** Daily check-ins. A day begins at midnight in China. */
export interface CheckInStatus {
  todayChecked: boolean
  continuousDays: number
}

/** A card that completes daily tasks automatically, for a number of days. */
export interface TaskCard {
  tierCode: string
  name: string
  remark: string
  /** Price in cents. Buyers pay in the app's coins, at the usual rate. */
  cents: number
  days: number
}

export interface TaskCardStatus {
  active: boolean
  /** Local time in China, such as "2026-03-07 12:00:00", or "". */
  expireTime: string
  /** The titles of the tasks that the task card completes each day, and all that they earn. */
  daily: { tasks: readonly string[]; coins: number; experience: number }
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/welfare/tasks'(): TaskList
    'GET /api/check-in/status'(): CheckInStatus
    'POST /api/check-in'(): { rewardCoins: number; continuousDays: number }
    /** The free card is missing once the account has used it. */
    'GET /api/welfare/auto-task-card/tiers'(): TaskCard[]
    'GET /api/welfare/auto-task-card/status'(): TaskCardStatus
    'POST /api/welfare/auto-task-card/buy-coin'(input: { tierCode: string } & PaymentChoice<'coin'>): PlacedOrder
  }
}
