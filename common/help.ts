/** A frequently asked question. */
export interface Faq {
  id: string
  question: string
  /** HTML without scripts, or "" if `url` has the answer. */
  answer: string
  url?: string
}

/** A help article in a list. */
export interface HelpItem {
  id: string
  title: string
  summary: string
  coverUrl?: string
  /** A website to open instead of an article. */
  url?: string
}

export interface HelpArticle extends Omit<HelpItem, 'url'> {
  /** HTML without scripts. */
  content: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/common/faqs'(): Faq[]
    'GET /api/common/help-items'(): HelpItem[]
    'GET /api/common/help-articles/:articleId'(): HelpArticle
  }
}
