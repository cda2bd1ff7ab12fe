import type { Payable, PlacedOrder } from './cashier.ts'
import type { ListPage, PositionQuery } from './pages.ts'

/** How sought after a number is. */
export const Grade = { plain: 1, fine: 2, finest: 3 } as const
export type Grade = (typeof Grade)[keyof typeof Grade]

/** How long a number is, and its grade: 62 has six digits and is a fine one. */
export const tierOf = (digits: number, grade: Grade): number => digits * 10 + grade
export const partsOfTier = (tier: number): { digits: number; grade: Grade } => ({ digits: Math.floor(tier / 10), grade: (tier % 10) as Grade })

/** Somebody can buy it, and is known by it from then on. */
export interface PrettyNumber {
  number: string
  tier: number
  /** What is special about it. */
  rule: string
  cents: number
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Those that nobody has. */
    'GET /api/pretty/list'(query: PositionQuery & { tier?: number }): ListPage<PrettyNumber>
    /** The tiers of what is sold. */
    'GET /api/pretty/categories'(): number[]
    /** An account has one number: `replaces` is the one that it gives up, or "". */
    'POST /api/pretty/buy'(input: { number: string; replaces: string } & Payable): PlacedOrder
  }
}
