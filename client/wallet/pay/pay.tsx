import type { ReactNode } from 'react'
import type { Payable, PayMethod, PlacedOrder } from '#common/cashier.ts'
import { coinsFor } from '#common/ledger.ts'
import { youthMode } from '#im/youth-mode.ts'
import type { BackendResult } from '#net/backend.ts'
import { openOverlay } from '#ui/navigation.tsx'
import { type PayWords, payOutside } from '../cashier/pay-outside.ts'
import { PaySheet, place } from './pay-sheet.tsx'

export interface Sale extends PayWords {
  /** What one agrees to, where there is no way to pay to choose. */
  title?: string
  /** What is bought, where the page beneath does not show it. */
  about?: ReactNode
  /** A link to what one agrees to, unless the page beneath has asked for it. */
  agreement?: ReactNode
  cents: number
  /** Where Pevo cost something else than the money comes to; 0 where they are not taken. */
  coins?: number
  /** All, unless some are left out. */
  methods?: readonly PayMethod[]
  /** The one that was chosen before: nobody is asked again. */
  method?: PayMethod
  /** What is told where there is no way to pay. */
  none?: string
  /** A quiet line for one of them. */
  hints?: Partial<Record<PayMethod, string>>
  /** Places the order, at the price that the person saw. */
  order(paying: Payable): Promise<BackendResult<PlacedOrder>>
  /** What is told when it was refused without a reason. */
  failed: string
}

export type Paid =
  | 'paid'
  /** Ordered, but not paid: why not has been said. */
  | 'unpaid'
  /** What was offered is not true any more: the page asks anew. */
  | 'changed'

/** Asks how to pay, orders, and pays; `undefined` when the person thought better of it. Nothing is taken unless it answers "paid". */
export async function pay(sale: Sale): Promise<Paid | undefined> {
  if (!youthMode.allows()) return undefined
  const priced = { coins: coinsFor(sale.cents), ...sale }
  let placing: ReturnType<typeof place> | undefined
  const placeBy = (method: PayMethod) => {
    placing = place(priced, method)
    return placing
  }
  const chosen = sale.method
    ? await placeBy(sale.method)
    : await openOverlay<PlacedOrder | 'changed'>('sheet', <PaySheet sale={priced} placeBy={placeBy} />)
  // Whoever goes back while the order is on its way has paid it with their Pevo all the same.
  const answer = chosen ?? (await placing)
  if (answer === undefined || answer === 'unheard') return undefined
  if (answer === 'changed') return answer
  const { paymentMethod } = answer
  if (paymentMethod === 'coin') return 'paid'
  if (!chosen) return undefined
  return (await payOutside(answer, paymentMethod, sale)) ? 'paid' : 'unpaid'
}
