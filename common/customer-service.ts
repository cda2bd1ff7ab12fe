/** A customer service agent. People reach them in an ordinary chat. */
export interface Agent {
  userId: string
  /** Always equal to `userId`. */
  account: string
  nickname: string
  avatarUrl?: string
  isOnline: boolean
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/common/customer-services'(): Agent[]
  }
}
