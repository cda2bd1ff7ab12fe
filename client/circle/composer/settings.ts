import { definePage } from '#ui/navigation.tsx'
import type { PostSettings } from './draft.ts'

/** Who sees a post, and what they may do with it. */
export const settingsPage = definePage<PostSettings, PostSettings>('post-settings', () => import(`./settings-page.tsx`), { answers: true })
