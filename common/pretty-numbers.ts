import type { PaymentChoice, PlacedOrder } from './cashier.ts'
import type { ListPage, PageQuery } from './pages.ts'

/** How valuable a number is. */
export const Grade = { plain: 1, fine: 2, finest: 3 } as const
export type Grade = (typeof Grade)[keyof typeof Grade]

/** Combines length and grade: 62 is a number with six digits and the grade `fine`. */
export const tierOf = (digits: number, grade: Grade): number => digits * 10 + grade
export const partsOfTier = (tier: number): { digits: number; grade: Grade } => ({ digits: Math.floor(tier / 10), grade: (tier % 10) as Grade })

/** A special account number for sale. Its buyer is shown and found under it. */
export interface PrettyNumber {
  number: string
  tier: number
  /** Name of the pattern that makes it special. */
  rule: string
  cents: number
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Numbers for sale that nobody owns. */
    'GET /api/pretty/list'(query: PageQuery & { tier?: number }): ListPage<PrettyNumber>
    /** The tiers for sale. */
    'GET /api/pretty/categories'(): number[]
    /** An account has one special number. `replaces`: the one that it gives up, or "". */
    'POST /api/pretty/buy'(input: { number: string; replaces: string } & PaymentChoice): PlacedOrder
  }
}
