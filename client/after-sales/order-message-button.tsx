import { observer } from 'mobx-react-lite'
import { MessageAction } from '#client/chat/bubbles/message-action.tsx'
import { mallOrderPage } from '#client/mall/pages.ts'
import { serviceAccounts } from '#common/accounts.ts'
import { readRecord, readText } from '#common/lenient.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { afterSalePage } from './pages.ts'

const t = texts({
  order: ['查看订单', 'See the order'],
  afterSale: ['查看售后', 'See the request'],
})

/** The button under a service message to a buyer. It opens the order or refund request that the message is about. */
export const OrderMessageButton = observer(function OrderMessageButton({ message: { senderId, attachment } }: { message: Message }) {
  const { orderId, afterSaleId } = readRecord(attachment)
  // Copies that the buyer has forwarded have no button, because only the buyer may see the order.
  if (senderId !== serviceAccounts.system || !orderId) return null
  if (afterSaleId)
    return <MessageAction onTap={() => void openPage(afterSalePage, { afterSaleId: readText(afterSaleId) })}>{t.afterSale}</MessageAction>
  return <MessageAction onTap={() => void openPage(mallOrderPage, { orderId: readText(orderId) })}>{t.order}</MessageAction>
})
