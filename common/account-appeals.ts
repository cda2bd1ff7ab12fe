/** Why somebody asks for an account that they cannot sign in to. Whoever has lost the phone number cannot prove it here. */
export const accountAppealReasons = ['forgotten', 'stolen', 'banned', 'other'] as const
export type AccountAppealReason = (typeof accountAppealReasons)[number]

export const accountAppealLimits = { statement: 500 } as const

interface ProvenPhone {
  phone: string
  /** For the purpose `appeal`. */
  verifyCode: string
}

export interface AccountAppealRequest extends ProvenPhone {
  reason: AccountAppealReason
  /** For what is none of the reasons. */
  statement?: string
  /** Uploads without a session. */
  idCardFrontUrl: string
  idCardBackUrl: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Before anybody looks for their identity card. */
    'POST /api/auth/appeal/check-code'(phone: ProvenPhone): void
    /** The answer to it comes by SMS. */
    'POST /api/auth/appeal/submit'(appeal: AccountAppealRequest): void
  }
}
