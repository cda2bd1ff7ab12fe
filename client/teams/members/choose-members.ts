import type { ConversationId, TeamMember } from '#common/im/records.ts'
import { definePage, openPage } from '#ui/navigation.tsx'

export interface MembersChoice {
  conversationId: ConversationId
  title: string
  /** On the button, with the number of those who are chosen. */
  done: (count: number) => string
  /** Who can be chosen. */
  among: (member: TeamMember) => boolean
  most: number
  /** What is said to who wants more. */
  full: string
}

const membersChoicePage = definePage<MembersChoice, readonly string[]>('choose-members', () => import(`./members-choice-page.tsx`), { answers: true })

/** Lets the person choose among the people of a team. Answers at least one account; `undefined` when they went back. */
export const chooseMembers = (choice: MembersChoice): Promise<readonly string[] | undefined> => openPage(membersChoicePage, choice)
