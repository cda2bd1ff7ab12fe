/** A question that many ask. */
export interface Faq {
  id: string
  question: string
  /** HTML without scripts; "" where a website is the answer. */
  answer: string
  url?: string
}

/** An article as a list shows it. */
export interface HelpItem {
  id: string
  title: string
  summary: string
  coverUrl?: string
  /** It has no text, and leads to a website. */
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
