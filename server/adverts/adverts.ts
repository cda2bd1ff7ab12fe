import { z } from 'zod'
import { type Advert, type AdvertSlot, advertSlots } from '#common/adverts.ts'
import { readHttpUrl } from '#common/lenient.ts'
import { inLanguage, type Language } from '#common/text.ts'
import type { App } from '#server/core/app.ts'
import { WrittenFile, WrittenText } from '#server/core/written-file.ts'
import { WrittenPictures } from '#server/files/written-pictures.ts'

const pictures = new WrittenPictures(new URL('pictures/', import.meta.url))

const Written = z.strictObject({
  id: z.string().regex(/^[\w-]+$/),
  slot: z.enum(advertSlots),
  title: WrittenText,
  picture: pictures.Name,
  /** A tap opens it. */
  link: z
    .url()
    .refine(link => readHttpUrl(link) !== undefined, 'Adverts lead to http and https only')
    .optional(),
})

export const adverts = new WrittenFile(new URL('adverts.json', import.meta.url), z.array(Written))

export async function advertsFor(app: App, slot: AdvertSlot, language: Language): Promise<Advert[]> {
  const chosen = adverts.content(app.log).filter(advert => advert.slot === slot)
  return Promise.all(
    chosen.map(async (advert, sortNo) => {
      const [picture] = await pictures.offer(app, advert, [advert.picture])
      const { id, title, link = '' } = advert
      return { id, slot, title: inLanguage(title, language), imageUrl: picture?.imageUrl ?? '', linkUrl: link, sortNo }
    }),
  )
}
