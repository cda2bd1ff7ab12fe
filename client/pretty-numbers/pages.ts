import { definePage } from '#ui/navigation.tsx'

export const prettyNumbersPage = definePage('pretty-numbers', () => import(`./pretty-numbers-page.tsx`))
