import { z } from 'zod'
import { WrittenFile, WrittenText } from '#server/core/written-file.ts'
import { WrittenArticle, WrittenTexts } from '#server/core/written-texts.ts'
import { WrittenPictures } from '#server/files/written-pictures.ts'

export const texts = new WrittenTexts(new URL('articles/', import.meta.url))
export const pictures = new WrittenPictures(new URL('pictures/', import.meta.url))

const Entry = WrittenArticle.extend({
  date: z.iso.date(),
  /** None for announcements. */
  category: z.string().optional(),
}).refine(texts.leadsOn, 'There is no text in both languages, and no link')
export type Entry = z.output<typeof Entry>

export const school = new WrittenFile(
  new URL('school.json', import.meta.url),
  z
    .strictObject({
      /** Without any, the app shows three of its own. */
      banners: z.array(z.strictObject({ title: WrittenText, subtitle: WrittenText, picture: pictures.Name })),
      categories: z.array(z.strictObject({ id: z.string(), name: WrittenText })),
      articles: z.array(Entry),
    })
    .refine(
      ({ categories, articles }) => articles.every(({ category }) => !category || categories.some(({ id }) => id === category)),
      'An article has a category that is not listed',
    )
    .transform(written => ({ ...written, articles: written.articles.toSorted((a, b) => b.date.localeCompare(a.date)) })),
)
