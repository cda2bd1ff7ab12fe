import type { ConversationId } from '#common/im/records.ts'
import { definePage, openOverlay } from '#ui/navigation.tsx'

/** A person or a team that the user has chosen as a receiver. */
export interface ChosenChat {
  conversationId: ConversationId
  name: string
  /** Picture of a team. The picture of a person is in their profile. */
  avatar?: string
  memberCount?: number
}

const pickerPage = definePage<{ most: number }, readonly ChosenChat[]>('chat-picker', () => import(`./picker-sheet.tsx`), { hasResult: true })

/** Lets the user choose up to `most` chats, friends and teams. Resolves with `undefined` if the user went back. */
export function chooseChats({ most }: { most: number }): Promise<readonly ChosenChat[] | undefined> {
  return openOverlay('sheet', <pickerPage.View most={most} />)
}
