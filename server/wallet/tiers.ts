import { z } from 'zod'
import { WrittenFile, WrittenText } from '#server/core/written-file.ts'

/** What Pevo cost, as the operator says. */
export const tiers = new WrittenFile(
  new URL('tiers.json', import.meta.url),
  z.array(z.strictObject({ id: z.string(), cents: z.int().positive(), coins: z.int().positive(), tag: WrittenText.optional() })),
)
