import { observable } from 'mobx'
import type { PayMethod } from '#common/cashier.ts'

/**
 * The payment method that was last chosen for each order, by the order's id. The next attempt uses it without asking. Lost
 * when the app is closed.
 */
export const triedMethods = observable.map<string, PayMethod>()
