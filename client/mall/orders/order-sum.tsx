import type { MallOrder } from '#common/mall.ts'
import { PevoPrice, Price } from '../price.tsx'

/** What all pieces cost, in what they were paid with. */
export const OrderSum = ({ order: { payMethod, totalCents, totalCoins } }: { order: MallOrder }) =>
  payMethod === 'coin' ? <PevoPrice coins={totalCoins} /> : <Price cents={totalCents} />
