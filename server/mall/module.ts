import { OrderKind } from '#common/cashier.ts'
import { sells } from '#server/cashier/orders.ts'
import type { Module } from '#server/core/module.ts'
import { acceptPayment, endDueOrders, mallOrderTables } from './orders.ts'
import { shop } from './shop.ts'
import { stockTables } from './stock.ts'
import { terms } from './terms.ts'

/** Goods that people order, pay and receive. */
export const mall: Module = {
  migrations: { ...stockTables, ...mallOrderTables },
  start(app) {
    shop.content(app.log)
    terms.content(app.log)
    sells(OrderKind.mall, { grant: acceptPayment })
    app.jobs.every(1000, 'close unpaid orders and complete shipped ones', () => endDueOrders(app))
  },
}
