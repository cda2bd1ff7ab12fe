/** An account's own visibility settings. */
export interface OwnPresence {
  userId: string
  invisible: boolean
  /** 1: invisible. */
  presenceStatus: 0 | 1
  /** Accounts that never see this one as online. */
  stealthAccounts: string[]
}

/** Another account's presence, as the requesting account may see it. */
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
