import { z } from 'zod'
import { OrderKind } from '#common/cashier.ts'
import { chinaTime } from '#common/china-time.ts'
import { day } from '#common/durations.ts'
import { inLanguage } from '#common/text.ts'
import { registerSeller, showPlaced } from '#server/cashier/orders.ts'
import { Paying } from '#server/cashier/paying.ts'
import type { Module } from '#server/core/module.ts'
import { languageOf } from '#server/core/routes.ts'
import { prolongVip } from '#server/people/change-standing.ts'
import { isVip } from '#server/people/standing.ts'
import { findUser } from '#server/people/users.ts'
import { orderMembership, packages } from './packages.ts'

export const vip: Module = {
  start({ log }) {
    packages.content(log)
    registerSeller(OrderKind.vip, {
      async deliver(tx, { accountId, item }) {
        await prolongVip(tx, accountId, Number(item) * day)
        return true
      },
    })
  },
  routes(route) {
    route.on('GET /api/vip/info', undefined, async (db, { account, app }) => {
      const { vipUntil = null } = (await findUser(db, account)) ?? {}
      const now = app.clock.now()
      if (!vipUntil || !isVip({ vipUntil }, now)) return { isVip: false, daysRemaining: 0 }
      return { isVip: true, expireTime: chinaTime(vipUntil), daysRemaining: Math.ceil((vipUntil - now) / day) }
    })
    route.on('GET /api/vip/packages', undefined, async (_, { app, request }) => {
      const language = languageOf(request)
      return {
        packages: packages
          .content(app.log)
          .map(({ id, name, cents, tag }) => ({ id, name: inLanguage(name, language), cents, ...(tag ? { tag: inLanguage(tag, language) } : {}) })),
      }
    })
    route.on('POST /api/vip/order/create', Paying.extend({ packageCode: z.string() }), async (tx, { account, input: { packageCode, ...paying } }) =>
      showPlaced(await orderMembership(tx, account, packageCode, paying)),
    )
  },
}
