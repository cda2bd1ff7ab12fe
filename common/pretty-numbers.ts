import type { PaymentChoice, PlacedOrder } from './cashier.ts'
import type { ListPage, PageQuery } from './pages.ts'

/** How valuable a special account number is. */
export const Grade = { plain: 1, fine: 2, finest: 3 } as const
export type Grade = (typeof Grade)[keyof typeof Grade]

/** Combines length and grade: 62 is a number with six digits and the grade `fine`. */
export const tierOf = (digits: number, grade: Grade): number => digits * 10 + grade
export const partsOfTier = (tier: number): { digits: number; grade: Grade } => ({ digits: Math.floor(tier / 10), grade: (tier % 10) as Grade })

/** A special account number for sale. Other people see its buyer under this number, and can find them by it. */
export interface PrettyNumber {
  number: string
  tier: number
  /** Name of the pattern that makes the number special. */
  rule: string
  cents: number
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Special account numbers for sale that nobody owns. */
    'GET /api/pretty/list'(query: PageQuery & { tier?: number }): ListPage<PrettyNumber>
    /** Returns the tiers (see `tierOf`) of all numbers for sale. */
    'GET /api/pretty/categories'(): number[]
    /** Buys a special account number. `replaces`: the one that the account has now and will lose, or "". */
    'POST /api/pretty/buy'(input: { number: string; replaces: string } & PaymentChoice): PlacedOrder
  }
}
