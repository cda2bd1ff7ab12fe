import type { User } from './im/records.ts'
import { benefitOf } from './vip.ts'

export const highestLevel = 100

/** Returns the experience needed for a level. */
export const levelStart = (level: number): number => 50 * level * (level - 1)

/** Returns the level for this much experience. */
export const levelAt = (experience: number): number => Math.min(highestLevel, Math.floor((1 + Math.sqrt(1 + experience / 12.5)) / 2))

const daysOfVipLevel = 30
const highestVipLevel = 10

/** Returns the VIP level after this many days as a VIP. */
export function vipLevelOf(days: number): VipLevelStatus {
  const vipLevel = Math.min(highestVipLevel, 1 + Math.floor(days / daysOfVipLevel))
  return { vipLevel, vipExp: days, ...(vipLevel < highestVipLevel ? { nextLevelMinExp: vipLevel * daysOfVipLevel } : {}) }
}

/** Factor on the experience that owners of a special account number earn. */
export const prettyNumberFactor = 1.2

export const experienceFactorOf = ({ vip, prettyNumber }: { vip: boolean; prettyNumber: string | null }): number =>
  benefitOf('experienceFactor', vip) * (prettyNumber ? prettyNumberFactor : 1)

export interface LevelStatus {
  userLevel: number
  userExp: number
  /** Missing at the highest level. */
  nextLevelMinExp?: number
  todayEarnedExp: number
  /** Time online since midnight in China. */
  onlineDurationSeconds: number
}

/** `vipExp`: days as a VIP, including earlier memberships. `vipLevel`: 0 while the account has no membership. */
export interface VipLevelStatus {
  vipLevel: number
  vipExp: number
  /** Missing at the highest level. */
  nextLevelMinExp?: number
}

export type RankingPeriod = 'daily' | 'weekly' | 'total'

export interface Ranking {
  list: readonly { rank: number; userExp: number; user: User }[]
  /** Missing for accounts without experience. */
  myRank?: number
  myExp: number
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/level/user/status'(): LevelStatus
    'GET /api/level/vip/status'(): VipLevelStatus
    'GET /api/level/rank/daily'(): Ranking
    'GET /api/level/rank/weekly'(): Ranking
    'GET /api/level/rank/total'(): Ranking
  }
}
