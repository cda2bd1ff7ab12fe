export const feedbackLimits = { content: 500, contact: 100, pictures: 5 } as const

/** A wish or a problem that a person reports to the operator. */
export interface Feedback {
  content: string
  /** E-mail address or phone number, if the person wants an answer there. */
  contact?: string
  /** Addresses of pictures that the account has uploaded. */
  images?: string[]
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** The operator's answer arrives as a chat message from customer service. */
    'POST /api/common/feedback'(feedback: Feedback): void
  }
}
