import { afterEach, expect, test, vi } from 'vitest'
import { language } from '#ui/language.ts'
import { StickerPacks } from './sticker-packs.ts'

afterEach(() => vi.unstubAllGlobals())

/** The service offers these packs, by name. A pack without stickers fails to load. */
function offer(packs: Record<string, readonly string[]>) {
  const send = vi.fn(async (address: string) => {
    const id = address.split('/packs/')[1]
    if (id && !packs[id]?.length) return new Response(JSON.stringify({ code: -1 }))
    const data = id ? { stickers: packs[id]?.map(id => ({ id })) } : Object.keys(packs).map(id => ({ id }))
    return new Response(JSON.stringify({ code: 0, data }))
  })
  vi.stubGlobal('fetch', send)
  return send
}
const idsOf = (packs: Awaited<ReturnType<StickerPacks['load']>>) => packs.map(({ id, stickers }) => [id, ...stickers.map(sticker => sticker.id)])

test('sticker packs load once, stay on the device, and load again only when the user asks for it', async () => {
  language.choose('zh')
  const first = offer({ faces: ['a', 'b'], broken: [] })
  const packs = new StickerPacks()
  const loaded = await Promise.all([packs.load(), packs.load()])
  expect(loaded.map(idsOf)).toEqual([[['faces', 'a', 'b']], [['faces', 'a', 'b']]])
  expect(first).toHaveBeenCalledTimes(3)

  const later = offer({ animals: ['c'] })
  const afterRestart = new StickerPacks()
  expect(idsOf(await afterRestart.load())).toEqual([['faces', 'a', 'b']])
  expect(later).not.toHaveBeenCalled()

  offer({ faces: [], plants: ['d'] })
  expect(idsOf(await afterRestart.load(true))).toEqual([
    ['faces', 'a', 'b'],
    ['plants', 'd'],
  ])
  offer({ animals: ['c'] })
  expect(idsOf(await afterRestart.load(true))).toEqual([['animals', 'c']])

  offer({})
  expect(idsOf(await afterRestart.load(true))).toEqual([['animals', 'c']])
  expect(idsOf(await new StickerPacks().load())).toEqual([['animals', 'c']])
})
