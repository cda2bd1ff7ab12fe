import { z } from 'zod'
import { imLimits } from '#common/im/limits.ts'

/** Of an account, a team or a message. */
export const Id = z.string().min(1).max(64)
/** Of a list that is asked for in pages. */
export const Page = z.object({ offset: z.int().min(0), limit: z.int().min(1).max(imLimits.page) })
