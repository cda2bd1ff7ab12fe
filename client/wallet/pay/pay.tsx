import type { ReactNode } from 'react'
import type { PayMethod, PaymentChoice, PlacedOrder } from '#common/cashier.ts'
import { coinsFor } from '#common/ledger.ts'
import { youthMode } from '#im/youth-mode.ts'
import type { BackendResult } from '#net/backend.ts'
import type { Fact } from '#ui/facts.tsx'
import { openOverlay } from '#ui/navigation.tsx'
import { type PayWords, payWithProvider } from '../cashier/pay-with-provider.ts'
import { PaySheet, placeOrder } from './pay-sheet.tsx'

export interface Sale extends PayWords {
  /** Title of the sheet. By default, it asks the person to choose a payment method. */
  title?: string
  /** Shown at the top of the sheet. */
  about?: ReactNode
  /** Describes the purchase. Needed if the sheet covers this information on the page beneath. */
  facts?: readonly Fact[]
  /** A link to the agreement that the person has to accept, unless the page has asked for this already. */
  agreement?: ReactNode
  cents: number
  /** The price in coins, if it differs from the converted price in money. 0: the offer cannot be paid with coins. */
  coins?: number
  /** The accepted payment methods. By default, all of them. */
  methods?: readonly PayMethod[]
  /** The payment method that the person has chosen before. They are not asked again. */
  method?: PayMethod
  /** The payment method that is selected at first. By default, coins if the balance is large enough. */
  selected?: PayMethod
  onSelect?(method: PayMethod): void
  /** Text if no payment method is available. */
  none?: string
  /** Places the order, at the price that the person saw. */
  order(paying: PaymentChoice): Promise<BackendResult<PlacedOrder>>
  /** Message if the server refuses the order without a reason. */
  failed: string
}

export type Paid =
  | 'paid'
  /** Ordered, but not paid. The person was told why. */
  | 'unpaid'
  /** The offer has changed, so the page has to load it again. */
  | 'changed'

/** Asks for a payment method, places the order and pays. `undefined` if the person has cancelled, or the order was refused. */
export async function pay(sale: Sale): Promise<Paid | undefined> {
  if (!youthMode.allows()) return undefined
  const priced = { coins: coinsFor(sale.cents), ...sale }
  let placing: ReturnType<typeof placeOrder> | undefined
  const placeBy = (method: PayMethod) => {
    placing = placeOrder(priced, method)
    return placing
  }
  const chosen = sale.method
    ? await placeBy(sale.method)
    : await openOverlay<PlacedOrder | 'changed'>('sheet', <PaySheet sale={priced} placeBy={placeBy} />)
  // If the person has closed the sheet while the order was being placed, waits for the reply: coins may have been paid already.
  const answer = chosen ?? (await placing)
  if (answer === undefined || answer === 'replyLost') return undefined
  if (answer === 'changed') return answer
  const { paymentMethod } = answer
  if (paymentMethod === 'coin') return 'paid'
  if (!chosen) return undefined
  return (await payWithProvider(answer, paymentMethod, sale)) ? 'paid' : 'unpaid'
}
