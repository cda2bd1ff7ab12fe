import { observer } from 'mobx-react-lite'
import type { MallOrder } from '#common/mall.ts'
import { Button } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { GoodsLine } from '../goods-line.tsx'
import { mallOrderPage } from '../pages.ts'
import css from './order-card.module.css'
import { statusColour, statusLabel } from './order-status.ts'
import { OrderSum } from './order-sum.tsx'

const t = texts({
  number: [(no: string) => `订单号：${no}`, no => `Order ${no}`],
  cancel: ['取消订单', 'Cancel'],
  pay: ['去付款', 'Pay'],
})

export const OrderCard = observer(function OrderCard({ order, onCancel }: { order: MallOrder; onCancel: () => Promise<void> }) {
  const { id, orderNo, status, item } = order
  const open = () => void openPage(mallOrderPage, { orderId: id })
  return (
    <section className={css.card}>
      <button type="button" onClick={open}>
        <span className={css.head}>
          <small>{t.number(orderNo)}</small>
          <b style={{ color: statusColour(status) }}>{statusLabel(status)}</b>
        </span>
        <GoodsLine picture={item.mainImage} name={item.productName} spec={item.skuSpecText} price={<OrderSum order={order} />} qty={item.qty} />
      </button>
      {status === 'PENDING_PAY' && (
        <div className={css.actions}>
          <Button look="row" onTap={onCancel}>
            {t.cancel}
          </Button>
          <Button look="row" onTap={open}>
            {t.pay}
          </Button>
        </div>
      )}
    </section>
  )
})
