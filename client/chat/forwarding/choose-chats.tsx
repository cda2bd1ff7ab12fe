import type { ConversationId } from '#common/im/records.ts'
import { definePage, openOverlay } from '#ui/navigation.tsx'

/** Somebody, or a team, to whom something is sent. */
export interface ChosenChat {
  conversationId: ConversationId
  name: string
  /** People have theirs in their profile. */
  avatar?: string
  memberCount?: number
}

const pickerPage = definePage<{ most: number }, readonly ChosenChat[]>('chat-picker', () => import(`./picker-sheet.tsx`), { answers: true })

/**
 * Lets the person choose among their chats, friends and teams: one with a single tap, or up to `most`. Answers at least
 * one, in the order of choosing; `undefined` when they went back. `sendTo` takes what it answers.
 */
export function chooseChats({ most }: { most: number }): Promise<readonly ChosenChat[] | undefined> {
  return openOverlay('sheet', <pickerPage.View most={most} />)
}
