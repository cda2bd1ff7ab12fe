import { definePage } from '#ui/navigation.tsx'

export const spiritPage = definePage<{ peerAccount: string }>('spirit', () => import(`./page/spirit-page.tsx`))

/** True when there is one now. */
export const adoptSpiritPage = definePage<{ peerAccount: string }, true>('adopt-spirit', () => import(`./adoption/adopt-spirit-page.tsx`), {
  answers: true,
})
