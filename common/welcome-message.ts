export const welcomeLimits = { least: 5, most: 100 } as const

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Empty before the first one was written. */
    'GET /api/user/welcome-message'(): { welcomeMessage: string }
    'PUT /api/user/welcome-message'(input: { welcomeMessage: string }): void
  }
}
