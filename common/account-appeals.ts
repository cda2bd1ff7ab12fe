/** Reasons to ask the operator for access to an account. A lost phone number is not among them: appeals need an SMS code. */
export const accountAppealReasons = ['forgotten', 'stolen', 'banned', 'other'] as const
export type AccountAppealReason = (typeof accountAppealReasons)[number]

export const accountAppealLimits = { statement: 500 } as const

interface ProvenPhone {
  phone: string
  /** SMS code, requested with the type `appeal`. */
  verifyCode: string
}

export interface AccountAppealRequest extends ProvenPhone {
  reason: AccountAppealReason
  /** The person's explanation, in their own words. */
  statement?: string
  /** Address of a photo. Photos for appeals can be uploaded without signing in. */
  idCardFrontUrl: string
  idCardBackUrl: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Checks the code without using it up, so that a wrong one is found before the person takes photos of their identity card. */
    'POST /api/auth/appeal/check-code'(phone: ProvenPhone): void
    /** The decision arrives by SMS. */
    'POST /api/auth/appeal/submit'(appeal: AccountAppealRequest): void
  }
}
