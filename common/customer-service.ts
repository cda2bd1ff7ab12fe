/** Somebody who answers people that need help, in an ordinary chat. */
export interface Agent {
  userId: string
  /** The same text. */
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
