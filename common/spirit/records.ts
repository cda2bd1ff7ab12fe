import type { SpiritLine, SpiritRules, SpiritStatus } from './days.ts'
import type { SpiritAction, SpiritGrowth, SpiritStage } from './growth.ts'

export const spiritNameLength = 20

export interface SpiritConfig extends SpiritRules, SpiritGrowth {
  /** False: there are no spirits on this server. */
  enabled: boolean
  /** Each of the two has so many a day. */
  touchDailyLimit: number
  touchExp: number
  playDailyLimit: number
  playExp: number
  renameDailyLimit: number
  /** So many may live with one person. */
  maxActivePerUser: number
}

/** One that can be adopted. */
export interface SpiritTemplate {
  id: string
  /** How it is drawn. */
  look: SpiritLook
  name: string
  /** For who gives it none. */
  defaultName: string
  description: string
}

export const spiritLooks = ['bubble', 'cat', 'sprout', 'cloud'] as const
export type SpiritLook = (typeof spiritLooks)[number]

export interface ChatSpirit {
  look: SpiritLook
  name: string
  level: number
  /** All of it. */
  exp: number
  stage: SpiritStage
  status: SpiritStatus
  /** An account. */
  adoptedBy: string
  adoptedAt: number
  /** While it is getting weak: so many days are left. */
  daysLeft?: number
  availableActions: readonly SpiritAction[]
}

/** What two friends have together, as one of them sees it. */
export interface SpiritPair {
  peerAccount: string
  /** Whether they may adopt a spirit now. */
  mayAdopt: boolean
  timeUnit: SpiritRules['timeUnit']
  chatDays: number
  unlockDays: number
  /** Who has written today. */
  todayMySpoke: boolean
  todayPeerSpoke: boolean
  touchRemainToday: number
  playRemainToday: number
  spirit?: ChatSpirit
}

/** In the extension of a line in their chat, under `spirit`: each of the two reads it in their own language. */
export type SpiritMark = SpiritLine & Pick<SpiritRules, 'timeUnit'>

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/spirit/config'(): SpiritConfig
    'GET /api/spirit/templates'(): SpiritTemplate[]
    /** Nothing for people who are no friends and were none, or while there are no spirits. */
    'GET /api/spirit/pair'(query: { peerAccount: string }): SpiritPair | undefined
    /** Those with a spirit, and those who may adopt one. */
    'GET /api/spirit/sync'(): SpiritPair[]
    'POST /api/spirit/adopt'(adoption: { peerAccount: string; templateId: string; name?: string }): SpiritPair
    'POST /api/spirit/interact'(interaction: { peerAccount: string; action: SpiritAction }): SpiritPair
    'POST /api/spirit/rename'(renaming: { peerAccount: string; name: string }): SpiritPair
  }
}
