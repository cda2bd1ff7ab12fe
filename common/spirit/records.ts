import type { SpiritNotice, SpiritRules, SpiritStatus } from './days.ts'
import type { SpiritAction, SpiritGrowth, SpiritStage } from './growth.ts'

export const spiritNameLength = 20

export interface SpiritConfig extends SpiritRules, SpiritGrowth {
  /** False: this server has no virtual pets. */
  enabled: boolean
  /** Times a day that each of the two friends may stroke their pet. */
  touchDailyLimit: number
  touchExp: number
  playDailyLimit: number
  playExp: number
  renameDailyLimit: number
  /** Maximum number of pets of one person. */
  maxActivePerUser: number
}

/** A virtual pet to choose for adoption. */
export interface SpiritTemplate {
  id: string
  /** Name of the drawing that the app shows. */
  look: SpiritLook
  name: string
  /** Used if the person enters no name. */
  defaultName: string
  description: string
}

export const spiritLooks = ['bubble', 'cat', 'sprout', 'cloud'] as const
export type SpiritLook = (typeof spiritLooks)[number]

export interface ChatSpirit {
  look: SpiritLook
  name: string
  level: number
  /** Total experience. */
  exp: number
  stage: SpiritStage
  status: SpiritStatus
  /** Account id. */
  adoptedBy: string
  adoptedAt: number
  /** Days until the pet leaves. Only while it is weakening. */
  daysLeft?: number
  availableActions: readonly SpiritAction[]
}

/** A friendship and its virtual pet, as one of the two friends sees it. */
export interface SpiritPair {
  peerAccount: string
  /** The two people cannot raise a pet now, because they are not friends, one has blocked the other, or an account is closed. */
  isFrozen: boolean
  mayAdopt: boolean
  /** The pet has left, and returns when both friends write again. */
  comesBack: boolean
  timeUnit: SpiritRules['timeUnit']
  chatDays: number
  unlockDays: number
  /** Whether this account has written to the friend today. */
  todayMySpoke: boolean
  todayPeerSpoke: boolean
  touchRemainToday: number
  playRemainToday: number
  spirit?: ChatSpirit
}

/** Stored as `spirit` in the extension of a chat notice, so that each reader sees it in their own language. */
export type SpiritMark = SpiritNotice & Pick<SpiritRules, 'timeUnit'>

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/spirit/config'(): SpiritConfig
    'GET /api/spirit/templates'(): SpiritTemplate[]
    /** `undefined` if the two people cannot raise a pet and have never raised one, or if the server has no pets. */
    'GET /api/spirit/pair'(query: { peerAccount: string }): SpiritPair | undefined
    /** Friends who have a pet together, or may adopt one. */
    'GET /api/spirit/sync'(): SpiritPair[]
    'POST /api/spirit/adopt'(adoption: { peerAccount: string; templateId: string; name?: string }): SpiritPair
    'POST /api/spirit/interact'(interaction: { peerAccount: string; action: SpiritAction }): SpiritPair
    'POST /api/spirit/rename'(renaming: { peerAccount: string; name: string }): SpiritPair
  }
}
