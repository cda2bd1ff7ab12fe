declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Whether a website lets the app show it in a page; what browsers refuse, they tell nobody. */
    'GET /api/websites/framing'(query: { host: string }): boolean
  }
}

export {}
