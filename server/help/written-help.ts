import { z } from 'zod'
import { WrittenFile, WrittenLink, WrittenText } from '#server/core/written-file.ts'
import { WrittenArticle, WrittenTexts } from '#server/core/written-texts.ts'
import { WrittenPictures } from '#server/files/written-pictures.ts'

export const texts = new WrittenTexts(new URL('articles/', import.meta.url))
export const pictures = new WrittenPictures(new URL('pictures/', import.meta.url))

const HelpEntry = WrittenArticle.extend({ picture: pictures.Name.optional() }).refine(
  texts.leadsOn,
  'There is no text in both languages, and no link',
)
export type HelpEntry = z.output<typeof HelpEntry>

export const help = new WrittenFile(
  new URL('help.json', import.meta.url),
  z.strictObject({
    /** Answers are HTML, like the articles, or a website gives them. */
    faqs: z.array(
      z
        .strictObject({ id: z.string(), question: WrittenText, answer: WrittenText.optional(), link: WrittenLink.optional() })
        .refine(({ answer, link }) => answer ?? link, 'There is no answer, and no link'),
    ),
    articles: z.array(HelpEntry),
  }),
)
