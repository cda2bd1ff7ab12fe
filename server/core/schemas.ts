import { z } from 'zod'
import { charactersOf } from '#common/characters.ts'
import { day } from '#common/durations.ts'
import { imLimits } from '#common/im/limits.ts'
import { isNestedTooDeep } from '#common/lenient.ts'
import type { Text } from '#common/text.ts'

/** Of an account, a team or a message. */
export const Id = z.string().min(1).max(64)
/** Of what the database numbers, as it stands in an address or is typed. */
export const RowNumber = z
  .string()
  .regex(/^\d{1,15}$/)
  .transform(Number)
const extension = (mostBytes: number) => z.string().refine(text => Buffer.byteLength(text) <= mostBytes && !isNestedTooDeep(text))
/** JSON text of a record, kept for the app's features. */
export const Extension = extension(imLimits.serverExtensionBytes)
/** The same for records that are always told with many others. */
export const ShortExtension = extension(imLimits.recordExtensionBytes)
/** Of a list that is asked for in pages. */
export const Page = z.object({ offset: z.int().min(0), limit: z.int().min(1).max(imLimits.page) })

/** For `refine`: what people write, counted as they see it. */
export const fits = (most: number) => (text: string) => charactersOf(text).length <= most

/** For the message of a schema, where a person can do something about it. */
export const says = (...text: Text): string => text.join('\n')

/** The text of `says`; messages of zod itself help nobody. */
export function heard(message: string): Text | undefined {
  const [chinese = '', english] = message.split('\n')
  return english === undefined ? undefined : [chinese, english]
}

/** For the operator, who types them: in milliseconds. */
export const Days = z
  .string()
  .regex(/^\d{1,5}$/, says('天数是整数', 'The days are a whole number'))
  .transform(days => Number(days) * day)
