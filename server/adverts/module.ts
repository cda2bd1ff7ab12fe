import { z } from 'zod'
import { advertSlots } from '#common/adverts.ts'
import type { Module } from '#server/core/module.ts'
import { languageOf } from '#server/core/routes.ts'
import { hasVip } from '#server/people/standing.ts'
import { privacyOf } from '#server/users/privacy.ts'
import { adverts, advertsFor } from './adverts.ts'
import { beginWatch, cancelWatch, endWatch, watchTables } from './watches.ts'

/** Shows the adverts in `adverts.json`, and rewards people for watching some of them. */
export const advertising: Module = {
  migrations: watchTables,
  personal: ['advertWatches.accountId'],
  start: ({ log }) => void adverts.content(log),
  routes(route) {
    route.free('GET /api/ads', z.object({ slot: z.enum(advertSlots) }), async ({ app, account, request, input: { slot } }) => {
      const { db, clock } = app
      // VIPs only get banners, and only if they have turned off the advert filter.
      if ((await hasVip(db.read, account, clock.now())) && (slot !== 'home_banner' || (await privacyOf(db.read, account)).filterAd)) return []
      return advertsFor(app, slot, languageOf(request))
    })
    const Watch = z.object({ playToken: z.uuid() })
    route.on('POST /api/welfare/watch-ad/session', z.object({ rewardLine: z.enum(['COIN', 'EXP']) }), (tx, { account, input }) =>
      beginWatch(tx, account, input.rewardLine),
    )
    route.on('POST /api/welfare/watch-ad/complete', Watch, (tx, { account, input }) => endWatch(tx, account, input.playToken))
    route.on('POST /api/welfare/watch-ad/cancel', Watch, (tx, { account, input }) => cancelWatch(tx, account, input.playToken))
  },
}
