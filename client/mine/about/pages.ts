import { definePage } from '#ui/navigation.tsx'

export const aboutPage = definePage('about', () => import(`./about-page.tsx`))
/** Download links for each kind of device. */
export const downloadsPage = definePage('downloads', () => import(`./downloads-page.tsx`))
