import type { AfterSale, AfterSaleStatus } from '#common/after-sales.ts'
import { formatYuan } from '#common/money.ts'
import { texts } from '#ui/language.ts'

export const types = texts({
  REFUND_ONLY: ['仅退款', 'Refund only'],
  RETURN_REFUND: ['退货退款', 'Return'],
})

export const statuses = texts({
  APPLYING: ['待审核', 'In review'],
  APPROVED_WAIT_RETURN: ['待寄回', 'Send it back'],
  RETURNED_WAIT_RECEIVE: ['待仓库收货', 'On its way back'],
  REFUNDING: ['退款中', 'Refund on its way'],
  REFUNDED: ['已退款', 'Refunded'],
  REJECTED: ['已拒绝', 'Refused'],
  CLOSED: ['已关闭', 'Closed'],
})

/** Tells the buyer in each state what happens next. */
export const hints = texts({
  APPLYING: ['商家正在审核，如不需要可取消申请', 'The shop looks into it. You can still cancel.'],
  APPROVED_WAIT_RETURN: ['请尽快寄回商品并填写物流单号，也可取消售后', 'Please send the goods back soon and enter the tracking number, or cancel'],
  RETURNED_WAIT_RECEIVE: ['商品正在寄回仓库，验收后退款', 'Once the goods have arrived and were checked, you get your money back'],
  REFUNDING: ['退款处理中，请留意到账', 'The money will be with you soon'],
  REFUNDED: ['退款已完成', 'You have your money back'],
  REJECTED: ['如有疑问可联系客服', 'Questions? Please ask our support.'],
  CLOSED: ['售后已关闭', 'This request is closed'],
})

export const colours: Record<AfterSaleStatus, string> = {
  APPLYING: 'var(--amber-deep)',
  APPROVED_WAIT_RETURN: 'var(--brand-deep)',
  RETURNED_WAIT_RECEIVE: 'var(--brand-deep)',
  REFUNDING: 'color-mix(in srgb, var(--violet) 60%, var(--text))',
  REFUNDED: 'var(--online-deep)',
  REJECTED: 'var(--text-3)',
  CLOSED: 'var(--text-3)',
}

/** The refund, in the currency in which the order was paid. */
export const amountOf = ({ refundCents, refundCoins }: AfterSale): string => (refundCoins > 0 ? `${refundCoins}Pevo` : `¥${formatYuan(refundCents)}`)
