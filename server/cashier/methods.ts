import { z } from 'zod'
import type { CashMethod } from '#common/cashier.ts'
import { WrittenFile } from '#server/core/written-file.ts'

/** Which channels take money now, as the operator says. */
export const methods = new WrittenFile<Record<CashMethod, boolean>>(
  new URL('methods.json', import.meta.url),
  z.strictObject({ alipay: z.boolean(), wechat: z.boolean() }),
)
