import { observer } from 'mobx-react-lite'
import type { OrderKind } from '#common/cashier.ts'
import { Button } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { orderRecordsPage } from './pages.ts'

const t = texts({ orders: ['订单', 'Orders'] })

/** Opens the orders of one kind, from the title bar of the page that sells it. */
export const OrdersButton = observer(function OrdersButton({ kind }: { kind: OrderKind }) {
  return (
    <Button look="plain" onTap={() => void openPage(orderRecordsPage, { kind })}>
      {t.orders}
    </Button>
  )
})
