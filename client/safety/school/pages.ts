import type { SchoolCategory } from '#common/security-school.ts'
import { definePage } from '#ui/navigation.tsx'

export const schoolPage = definePage('security-school', () => import(`./school-page.tsx`))
export const schoolCategoryPage = definePage<SchoolCategory>('school-category', () => import(`./school-category-page.tsx`))
export const schoolArticlePage = definePage<{ articleId: string }>('school-article', () => import(`./school-article-page.tsx`))
