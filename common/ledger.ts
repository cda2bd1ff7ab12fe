/** What people own here: the coin Pevo, and experience, which nobody can spend. */
export type Asset = 'COIN' | 'EXP'

/** So many Pevo are one yuan. */
export const coinRate = 100

/** Both sides reckon with it, so that nobody pays another price than the one shown. */
export const coinsFor = (cents: number): number => Math.floor((cents * coinRate) / 100)

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/coin/balance'(): { balance: number }
  }
}
