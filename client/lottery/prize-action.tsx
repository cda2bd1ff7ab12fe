import { observer } from 'mobx-react-lite'
import { MessageAction } from '#client/chat/bubbles/message-action.tsx'
import { serviceAccounts } from '#common/accounts.ts'
import { readRecord, readText } from '#common/lenient.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { prizeAddressPage, prizePage } from './pages.ts'

const t = texts({
  address: ['填写收货地址', 'Enter an address'],
  prize: ['查看奖品', 'See the prize'],
})

/** The button under a service message to a winner. It opens the prize, or the page to enter an address for it. */
export const PrizeAction = observer(function PrizeAction({ message: { senderId, attachment } }: { message: Message }) {
  const { action, card, drawId: sent } = readRecord(attachment)
  // Copies that the winner has forwarded have no button.
  if (senderId !== serviceAccounts.system) return null
  if (sent) return <MessageAction onTap={() => void openPage(prizePage, { drawId: readText(sent) })}>{t.prize}</MessageAction>
  const { fulfillStatus, drawIds } = readRecord(readRecord(card).data)
  const [drawId] = Array.isArray(drawIds) ? drawIds.map(id => readText(id)) : []
  if (action !== 'fill_address' || !drawId || fulfillStatus !== 'WAIT_ADDRESS') return null
  return <MessageAction onTap={() => void openPage(prizeAddressPage, { drawId })}>{t.address}</MessageAction>
})
