declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Finds an account by its phone number, account id or special account number. `imAccountId` is "" if nothing was found. */
    'GET /api/friend/user-lookup'(search: { keyword: string; searchType?: 'phone' | 'account' }): {
      imAccountId: string
      nickname?: string
      avatarUrl?: string
    }
    'POST /api/friend/add'(request: { targetAccount: string; source: 'card' | 'circle'; message?: string }): {
      targetAccount: string
      addFriendMode: 0 | 1
      /** True if the two accounts are friends now. False if the request waits for approval. */
      established: boolean
    }
    'POST /api/friend/accept'(input: { friendAccountId: string; alias?: string }): void
    'POST /api/friend/delete'(input: { friendAccountId: string; deleteAlias?: boolean }): void
    'POST /api/friend/block'(input: { friendAccountId: string }): void
    'POST /api/friend/unblock'(input: { friendAccountId: string }): void
  }
}

export {}
