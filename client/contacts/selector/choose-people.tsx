import { definePage, openOverlay, openPage } from '#ui/navigation.tsx'

export interface PeopleChoice {
  /** So many at most. */
  most?: number
  /** Who does not appear, such as those who are there already. */
  without?: readonly string[]
  /** Who is chosen from the start. */
  chosen?: readonly string[]
  /** Over what lies beneath, instead of a page of its own. */
  asSheet?: boolean
}

const selectorPage = definePage<PeopleChoice, readonly string[]>('selector', () => import(`./selector-page.tsx`), { answers: true })

/** Lets the person choose among their friends. Answers at least one account, in the order of choosing; `undefined` when they went back. */
export function choosePeople(choice: PeopleChoice = {}): Promise<readonly string[] | undefined> {
  return choice.asSheet ? openOverlay('sheet', <selectorPage.View {...choice} />) : openPage(selectorPage, choice)
}
