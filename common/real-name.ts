/** State of an account's identity check. Name and number are partly hidden. */
export interface RealNameState {
  /** Missing before the first request. */
  status?: 'pending' | 'approved' | 'rejected'
  realName?: string
  idCard?: string
  /** Times in China, such as "2026-03-07 12:00:00". */
  submitTime?: string
  processTime?: string
  rejectReason?: string
}

/** Number of a Chinese identity card. The last character can be an X. */
export const idCardForm = /^\d{17}[\dXx]$/

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/user/realname/status'(): RealNameState
    /** Approves valid data immediately. */
    'POST /api/user/realname/submit'(proof: { realName: string; idCard: string }): void
  }
}
