export const welcomeLimits = { least: 5, most: 100 } as const

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** `welcomeMessage` is "" before the person has written one. */
    'GET /api/user/welcome-message'(): { welcomeMessage: string }
    'PUT /api/user/welcome-message'(input: { welcomeMessage: string }): void
  }
}
