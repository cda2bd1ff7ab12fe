import { definePage } from '#ui/navigation.tsx'

export const websitePage = definePage<{ address: string; title?: string }>('website', () => import(`./website-page.tsx`))
