import { z } from 'zod'

/** Of every call that orders something. */
export const Paying = z.object({ paymentMethod: z.enum(['coin', 'alipay', 'wechat']), price: z.int() })
