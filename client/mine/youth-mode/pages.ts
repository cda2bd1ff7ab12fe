import { definePage } from '#ui/navigation.tsx'

export const youthModePage = definePage('youth-mode', () => import(`./youth-mode-page.tsx`))
