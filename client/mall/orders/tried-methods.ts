import { observable } from 'mobx'
import type { PayMethod } from '#common/cashier.ts'

/** The last payment method of each order, by order id. The next attempt to pay uses it without asking. */
export const triedMethods = observable.map<string, PayMethod>()
