import type { ListPage, PageQuery } from './pages.ts'

export interface SchoolBanner {
  title: string
  subtitle: string
  imageUrl: string
}

export interface SchoolCategory {
  id: string
  name: string
}

/** In this category, the app also lists the user agreement, the privacy policy and its other agreements. */
export const agreementsCategory = 'ss_cat_privacy_policy'

/** An article or announcement in a list. */
export interface SchoolItem {
  id: string
  title: string
  summary: string
  /** yyyy-MM-dd */
  publishDate: string
  /** Missing for announcements. */
  categoryName?: string
  /** A website to open instead of an article. */
  detailPageUrl?: string
}

export interface SchoolArticle extends Omit<SchoolItem, 'detailPageUrl'> {
  /** HTML without scripts. */
  content: string
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/security-school/banners'(): SchoolBanner[]
    'GET /api/security-school/categories'(): SchoolCategory[]
    'GET /api/security-school/latest-news'(query: PageQuery): ListPage<SchoolItem>
    'GET /api/security-school/announcements'(query: PageQuery): ListPage<SchoolItem>
    'GET /api/security-school/articles'(query: PageQuery & { categoryId: string }): ListPage<SchoolItem>
    /** Returns articles and announcements. */
    'GET /api/security-school/articles/:articleId'(): SchoolArticle
  }
}
