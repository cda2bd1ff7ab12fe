import { z } from 'zod'

/** Schema for all calls that place an order. */
export const Paying = z.object({ paymentMethod: z.enum(['coin', 'alipay', 'wechat']), price: z.int() })
