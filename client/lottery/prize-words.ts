import type { FulfillStatus, LotteryRecord, PrizeType } from '#common/lottery.ts'
import { texts } from '#ui/language.ts'

const t = texts({
  coinKind: ['Pevo奖励', 'Pevo'],
  vipKind: ['VIP天数', 'Membership'],
  goodsKind: ['实物奖品', 'By parcel'],
  noKind: ['参与奖', 'No prize'],
  coins: [(coins: number) => `+${coins} Pevo已发放`, coins => `+${coins} Pevo`],
  days: [(days: number) => `VIP 已延长 ${days} 天`, days => `VIP prolonged by ${days} ${days === 1 ? 'day' : 'days'}`],
  NONE: ['谢谢参与', 'Next time'],
  DONE: ['已到账', 'Received'],
  WAIT_ADDRESS: ['待填地址', 'Needs an address'],
  WAIT_SHIP: ['待发货', 'To ship'],
  SHIPPED: ['已发货', 'On its way'],
  EXPIRED: ['已过期', 'Taken back'],
})

const kinds = { COIN: 'coinKind', VIP_DAYS: 'vipKind', PHYSICAL: 'goodsKind', NONE: 'noKind' } as const
export const kindLabel = (type: PrizeType): string => t[kinds[type]]

/** The coins or the days of VIP membership that the account has won. */
export const creditLine = ({ coinAmount, vipDays }: LotteryRecord): string =>
  coinAmount > 0 ? t.coins(coinAmount) : vipDays > 0 ? t.days(vipDays) : ''

export const statusLabel = (status: FulfillStatus): string => t[status]

const colours: Record<FulfillStatus, string> = {
  NONE: 'var(--text-3)',
  DONE: 'var(--online-deep)',
  WAIT_ADDRESS: 'var(--danger)',
  WAIT_SHIP: 'var(--amber-deep)',
  SHIPPED: 'var(--brand-deep)',
  EXPIRED: 'var(--text-3)',
}
export const statusColour = (status: FulfillStatus): string => colours[status]
