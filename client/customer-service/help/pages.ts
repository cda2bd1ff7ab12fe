import { definePage } from '#ui/navigation.tsx'

export const helpPage = definePage('help', () => import(`./help-page.tsx`))
export const helpArticlePage = definePage<{ articleId: string }>('help-article', () => import(`./help-article-page.tsx`))
