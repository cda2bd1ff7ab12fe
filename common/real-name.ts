/** What somebody who proves their name has been told. Name and number are hidden but for their ends. */
export interface RealNameState {
  /** Missing before the first try. */
  status?: 'pending' | 'approved' | 'rejected'
  realName?: string
  idCard?: string
  /** Times are those of China, "2026-03-07 12:00:00". */
  submitTime?: string
  processTime?: string
  rejectReason?: string
}

/** The form of the number on an identity card, its last sign in capitals or not. */
export const idCardForm = /^\d{17}[\dXx]$/

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/user/realname/status'(): RealNameState
    /** Decided at once: a name that is not refused is checked. */
    'POST /api/user/realname/submit'(proof: { realName: string; idCard: string }): void
  }
}
