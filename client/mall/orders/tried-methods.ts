import { observable } from 'mobx'
import type { PayMethod } from '#common/cashier.ts'

/** How orders were to be paid, by their id, since the app was opened: the next try goes the same way without asking. */
export const triedMethods = observable.map<string, PayMethod>()
