import type { ConversationId } from '#common/im/records.ts'
import { definePage } from '#ui/navigation.tsx'
import type { DayRange } from './calendar.ts'

interface ChatProps {
  conversationId: ConversationId
}

/** Searches the messages of a chat. */
export const historyPage = definePage<ChatProps>('history', () => import(`./history-page.tsx`))

/** All pictures, videos or files of a chat, by day. */
export const mediaPage = definePage<ChatProps & { kind: MediaKind }>('history-media', () => import(`./media-page.tsx`))
export type MediaKind = 'image' | 'video' | 'file'

/** Lets the user choose one or more days, and closes with them. */
export const daysPage = definePage<Record<never, never>, DayRange>('history-days', () => import(`./days-page.tsx`), { hasResult: true })
