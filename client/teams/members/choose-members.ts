import type { ConversationId, TeamMember } from '#common/im/records.ts'
import { definePage, openPage } from '#ui/navigation.tsx'

export interface MembersChoice {
  conversationId: ConversationId
  title: string
  /** Text of the button, with the number of selected members. */
  done: (count: number) => string
  canBeChosen: (member: TeamMember) => boolean
  most: number
  /** Message if the person selects more than `most`. */
  full: string
}

const membersChoicePage = definePage<MembersChoice, readonly string[]>('choose-members', () => import(`./members-choice-page.tsx`), {
  hasResult: true,
})

/** Lets the person choose members of a team. Resolves to one account or more, or to `undefined` if they went back. */
export const chooseMembers = (choice: MembersChoice): Promise<readonly string[] | undefined> => openPage(membersChoicePage, choice)
