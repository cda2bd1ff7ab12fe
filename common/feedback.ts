export const feedbackLimits = { content: 500, contact: 100, pictures: 5 } as const

/** What somebody misses, or what went wrong. */
export interface Feedback {
  content: string
  /** Where else they can be reached. */
  contact?: string
  /** Own uploads. */
  images?: string[]
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** The answer comes as a message of the customer service. */
    'POST /api/common/feedback'(feedback: Feedback): void
  }
}
