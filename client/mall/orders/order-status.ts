import type { MallOrder, MallOrderStatus } from '#common/mall.ts'
import { texts } from '#ui/language.ts'
import { showChinaTime } from '#ui/time.ts'

const t = texts({
  PENDING_PAY: ['待付款', 'To pay'],
  PENDING_SHIP: ['待发货', 'To ship'],
  SHIPPED: ['待收货', 'On its way'],
  COMPLETED: ['已完成', 'Done'],
  CLOSED: ['已关闭', 'Closed'],
  unpaid: [
    (time: string) => `请尽快完成支付，超时订单将自动关闭\n截止时间 ${time}`,
    time => `Please pay before ${time}, or the order will be closed`,
  ],
  unsent: ['商家正在加急发货，请耐心等待', 'Your parcel is being packed'],
  asked: ['退款申请处理中，处理后再发货', 'Nothing is sent until your refund request is decided'],
  shipped: [(parcel: string, time: string) => `${parcel}\n${time} 自动确认收货`, (parcel, time) => `${parcel}\nCounts as received on ${time}`],
  completed: ['交易完成，感谢您的支持', 'Thank you for shopping with us'],
})

export const statusLabel = (status: MallOrderStatus): string => t[status]

const colours: Record<MallOrderStatus, string> = {
  PENDING_PAY: 'var(--danger)',
  PENDING_SHIP: 'var(--amber-deep)',
  SHIPPED: 'var(--brand-deep)',
  COMPLETED: 'var(--online-deep)',
  CLOSED: 'var(--text-3)',
}
export const statusColour = (status: MallOrderStatus): string => colours[status]

/** Tells the buyer what happens next, or why the order was closed. */
export function statusHint({ status, item, dueTime, logisticsCompanyName, trackingNo, closeReason = '' }: MallOrder): string {
  const isAskedBack = item.refundedQty + item.refundableQty < item.qty
  const hints = {
    PENDING_PAY: t.unpaid(showChinaTime(dueTime, 5, 16)),
    PENDING_SHIP: isAskedBack ? t.asked : t.unsent,
    SHIPPED: t.shipped(`${logisticsCompanyName} ${trackingNo}`, showChinaTime(dueTime, 5, 16)),
    COMPLETED: t.completed,
    CLOSED: closeReason,
  }
  return hints[status]
}
