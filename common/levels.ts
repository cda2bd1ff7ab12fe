import type { User } from './im/records.ts'

export const highestLevel = 100

/** The experience at which a level begins. */
export const levelStart = (level: number): number => 50 * level * (level - 1)

/** The highest level that has begun. */
export const levelAt = (experience: number): number => Math.min(highestLevel, Math.floor((1 + Math.sqrt(1 + experience / 12.5)) / 2))

const daysOfVipLevel = 30
const highestVipLevel = 10

/** Of a VIP who was one for so many days. */
export function vipLevelOf(days: number): VipLevelStatus {
  const vipLevel = Math.min(highestVipLevel, 1 + Math.floor(days / daysOfVipLevel))
  return { vipLevel, vipExp: days, ...(vipLevel < highestVipLevel ? { nextLevelMinExp: vipLevel * daysOfVipLevel } : {}) }
}

/** How much faster experience comes to a VIP, and to whoever has bought a number. */
export const boosts = { vip: 1.3, prettyNumber: 1.2 } as const

export const speedOf = ({ vip, prettyNumber }: { vip: boolean; prettyNumber: string | null }): number =>
  (vip ? boosts.vip : 1) * (prettyNumber ? boosts.prettyNumber : 1)

export interface LevelStatus {
  userLevel: number
  userExp: number
  /** None at the highest level. */
  nextLevelMinExp?: number
  todayEarnedExp: number
  /** Today, which begins at midnight in China. */
  onlineDurationSeconds: number
}

/** Each day as a VIP is one point; who is none has level 0. */
export interface VipLevelStatus {
  vipLevel: number
  vipExp: number
  /** None at the highest level. */
  nextLevelMinExp?: number
}

export type RankingPeriod = 'daily' | 'weekly' | 'total'

export interface Ranking {
  list: readonly { rank: number; userExp: number; user: User }[]
  /** None without any experience. */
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
