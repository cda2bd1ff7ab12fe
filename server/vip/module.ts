import { z } from 'zod'
import { OrderKind } from '#common/cashier.ts'
import { chinaTime } from '#common/china-time.ts'
import { day } from '#common/durations.ts'
import { inLanguage } from '#common/text.ts'
import { placeOrder, sells, showPlaced } from '#server/cashier/orders.ts'
import { Paying } from '#server/cashier/paying.ts'
import type { Module } from '#server/core/module.ts'
import { refuse } from '#server/core/refusal.ts'
import { languageOf } from '#server/core/routes.ts'
import { WrittenFile, WrittenText } from '#server/core/written-file.ts'
import { prolongVip } from '#server/people/change-standing.ts'
import { isVip } from '#server/people/standing.ts'
import { findUser } from '#server/people/users.ts'

/** Memberships, as the operator sells them. */
const packages = new WrittenFile(
  new URL('packages.json', import.meta.url),
  z.array(z.strictObject({ id: z.string(), name: WrittenText, days: z.int().positive(), cents: z.int().positive(), tag: WrittenText.optional() })),
)

export const vip: Module = {
  start({ log }) {
    packages.content(log)
    sells(OrderKind.vip, {
      async grant(tx, { accountId, item }) {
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
    route.on('POST /api/vip/order/create', Paying.extend({ packageCode: z.string() }), async (tx, { account, input: { packageCode, ...paying } }) => {
      const { name, days, cents } =
        packages.content().find(({ id }) => id === packageCode) ?? refuse(['没有这个套餐', 'This membership is not sold any more'])
      const title = [`VIP 会员 ${name[0]}`, `VIP for ${name[1]}`] as const
      return showPlaced(await placeOrder(tx, { accountId: account, kind: OrderKind.vip, item: String(days), title, cents, paying }))
    })
  },
}
