/** COIN: Pevo, the app's own currency. EXP: experience points, which raise the level and cannot be spent. */
export type Asset = 'COIN' | 'EXP'

/** Number of the app's coins that cost one yuan. */
export const coinRate = 100

/** Converts a price to the app's coins. App and server both use this, so that the buyer pays exactly the displayed price. */
export const coinsFor = (cents: number): number => Math.floor((cents * coinRate) / 100)

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/coin/balance'(): { balance: number }
  }
}
