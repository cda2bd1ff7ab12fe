import { definePage } from '#ui/navigation.tsx'

export const videoPage = definePage<{ address: string }>('video', () => import(`./video-page.tsx`))
