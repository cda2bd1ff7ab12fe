import { observer } from 'mobx-react-lite'
import { MessageAction } from '#client/chat/bubbles/message-action.tsx'
import { serviceAccounts } from '#common/accounts.ts'
import { readRecord, readText } from '#common/lenient.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { prizeAddressPage } from './pages.ts'

const t = texts({ address: ['填写收货地址', 'Enter an address'] })

/** Under the card of a prize that waits for an address: the way to give it one. */
export const PrizeAction = observer(function PrizeAction({ message: { senderId, attachment } }: { message: Message }) {
  const { action, card } = readRecord(attachment)
  const { fulfillStatus, drawIds } = readRecord(readRecord(card).data)
  const [drawId] = Array.isArray(drawIds) ? drawIds.map(id => readText(id)) : []
  // Somebody who has won may pass the card on.
  const isMine = senderId === serviceAccounts.system && action === 'fill_address'
  if (!isMine || !drawId || fulfillStatus !== 'WAIT_ADDRESS') return null
  return <MessageAction onTap={() => void openPage(prizeAddressPage, { drawId })}>{t.address}</MessageAction>
})
