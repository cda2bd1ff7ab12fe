import type { PaymentChoice, PlacedOrder } from './cashier.ts'

const onlyForVips = { others: false, vip: true }

/** Limits and features for VIPs and for other accounts. Adverts, invisibility and bubble styles are handled elsewhere. */
export const benefits = {
  /** Factor on earned experience. */
  experienceFactor: { others: 1, vip: 1.3 },
  /** Free lottery draws a day. */
  freeDraws: { others: 1, vip: 3 },
  /** Seconds that an advert runs before it earns a reward. */
  advertSeconds: { others: 15, vip: 0 },
  postsEachDay: { others: 20, vip: 50 },
  /** Maximum length of a voice message. */
  voiceSeconds: { others: 30, vip: 180 },
  /** Teams that an account can be in. */
  teams: { others: 5, vip: Number.POSITIVE_INFINITY },
  /** Managers that the owner of a team can appoint. */
  managers: { others: 1, vip: 10 },
  /** Deciding whether the members of a team may add each other as friends. */
  friendsInTeams: onlyForVips,
  /** Clearing the history of a team for all its members. */
  clearTeamHistory: onlyForVips,
  calls: onlyForVips,
  voiceToText: onlyForVips,
  /** Sending a message to many people at once. */
  broadcasts: onlyForVips,
  welcomeMessage: onlyForVips,
}
export type Benefit = keyof typeof benefits

export const benefitOf = <Name extends Benefit>(name: Name, isVip: boolean): (typeof benefits)[Name]['vip'] =>
  benefits[name][isVip ? 'vip' : 'others']

export interface VipInfo {
  isVip: boolean
  /** Local time in China, see `chinaTime`. */
  expireTime?: string
  /** Rounded up. 0: no VIP. */
  daysRemaining: number
}

/** A VIP membership for sale. */
export interface VipPackage {
  id: string
  name: string
  cents: number
  tag?: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/vip/info'(): VipInfo
    'GET /api/vip/packages'(): { packages: VipPackage[] }
    'POST /api/vip/order/create'(input: { packageCode: string } & PaymentChoice): PlacedOrder
  }
}
