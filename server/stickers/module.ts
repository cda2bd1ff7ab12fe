import { inLanguage } from '#common/text.ts'
import type { Module } from '#server/core/module.ts'
import { refuse } from '#server/core/refusal.ts'
import { languageOf } from '#server/core/routes.ts'
import { packs, picturesOf } from './packs.ts'

/** Sticker packs for everybody, which the operator lists in `packs.json`. */
export const stickers: Module = {
  start: ({ log }) => void packs.content(log),
  routes(route) {
    route.open('GET /api/stickers/packs', undefined, async ({ app, request }) =>
      Promise.all(
        packs.content(app.log).map(async pack => {
          const [first] = await picturesOf(app, pack)
          return { id: pack.id, name: inLanguage(pack.name, languageOf(request)), iconUrl: first?.imageUrl ?? '' }
        }),
      ),
    )
    route.open('GET /api/stickers/packs/:packId', undefined, async ({ app, ids }) => {
      const pack = packs.content(app.log).find(({ id }) => id === ids.packId) ?? refuse(['表情包不存在', 'These stickers do not exist any more'])
      return { stickers: await picturesOf(app, pack) }
    })
  },
}
