import { z } from 'zod'
import { advertSlots } from '#common/adverts.ts'
import type { Module } from '#server/core/module.ts'
import { languageOf } from '#server/core/routes.ts'
import { hasVip } from '#server/people/standing.ts'
import { privacyOf } from '#server/users/privacy.ts'
import { adverts, advertsFor } from './adverts.ts'

/** What the operator advertises, as it stands in `adverts.json`. */
export const advertising: Module = {
  start: ({ log }) => void adverts.content(log),
  routes(route) {
    route.free('GET /api/ads', z.object({ slot: z.enum(advertSlots) }), async ({ app, account, request, input }) => {
      const { filterAd } = await privacyOf(app.db.read, account)
      if (filterAd && (await hasVip(app.db.read, account, app.clock.now()))) return []
      return advertsFor(app, input.slot, languageOf(request))
    })
  },
}
