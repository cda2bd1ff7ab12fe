import { definePage } from '#ui/navigation.tsx'

export const spiritPage = definePage<{ peerAccount: string }>('spirit', () => import(`./page/spirit-page.tsx`))

export const adoptSpiritPage = definePage<{ peerAccount: string }>('adopt-spirit', () => import(`./adoption/adopt-spirit-page.tsx`))
