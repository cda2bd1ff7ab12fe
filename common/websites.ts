declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Whether the website allows other pages to embed it. The server checks this, because browsers do not tell the app. */
    'GET /api/websites/framing'(query: { host: string }): boolean
  }
}

export {}
