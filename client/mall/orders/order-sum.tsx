import type { MallOrder } from '#common/mall.ts'
import { PevoPrice, Price } from '../price.tsx'

/** The total price, in the currency in which the order was paid. */
export const OrderSum = ({ order: { payMethod, totalCents, totalCoins } }: { order: MallOrder }) =>
  payMethod === 'coin' ? <PevoPrice coins={totalCoins} /> : <Price cents={totalCents} />
