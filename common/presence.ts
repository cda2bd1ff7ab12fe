/** What an account has chosen about being seen. */
export interface OwnPresence {
  userId: string
  invisible: boolean
  /** 1: invisible. */
  presenceStatus: 0 | 1
  /** The single accounts that it hides from. */
  stealthAccounts: string[]
}

/** Of somebody else, as whoever asks may see it. */
export interface ShownPresence {
  account: string
  invisible: boolean
  presenceStatus: 0 | 1
  exists: boolean
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/user/status'(): OwnPresence
    'PUT /api/user/status'(input: { presenceStatus: 0 | 1 }): void
    'POST /api/user/accounts/presence-status'(input: { accounts: string[] }): ShownPresence[]
    'PUT /api/user/stealth-accounts'(input: { targetAccount: string; enabled: boolean }): OwnPresence
  }
}
