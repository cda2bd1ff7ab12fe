import { definePage } from '#ui/navigation.tsx'
import type { Named, PostSettings } from './draft.ts'

/** Who sees a post, and what they may do with it. */
export const settingsPage = definePage<PostSettings, PostSettings>('post-settings', () => import(`./settings-page.tsx`), { answers: true })

/** The group that a post belongs to. */
export const teamPage = definePage<{ chosen?: string }, Named>('post-team', () => import(`./team-page.tsx`), { answers: true })

/** Whom a post mentions. */
export const friendsPage = definePage<{ chosen: readonly string[] }, readonly string[]>('post-friends', () => import(`./friends-page.tsx`), {
  answers: true,
})
