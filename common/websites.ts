declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Whether the website allows other pages to embed it. The server checks, because browsers do not report it. */
    'GET /api/websites/framing'(query: { host: string }): boolean
  }
}

export {}
