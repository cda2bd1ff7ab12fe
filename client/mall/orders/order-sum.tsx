import type { MallOrder } from '#common/mall.ts'
import { Price } from '../price.tsx'

/** What all pieces cost, in what they were paid with. */
export const OrderSum = ({ order: { payMethod, totalCents, totalCoins } }: { order: MallOrder }) =>
  payMethod === 'coin' ? <b>{totalCoins}Pevo</b> : <Price cents={totalCents} />
