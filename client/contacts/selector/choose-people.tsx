import { definePage, openOverlay, openPage } from '#ui/navigation.tsx'

export interface PeopleChoice {
  /** Number of people. Without it, there is no limit. */
  most?: number
  /** Accounts that are not offered, such as those who are members already. */
  excluded?: readonly string[]
  /** Accounts that are selected at the start. */
  chosen?: readonly string[]
  /** Opens as a sheet over the current page. */
  asSheet?: boolean
}

const selectorPage = definePage<PeopleChoice, readonly string[]>('selector', () => import(`./selector-page.tsx`), { hasResult: true })

/**
 * Lets the person choose among their friends. Resolves to one account or more, in the order of choosing, or to `undefined`
 * if they went back.
 */
export function choosePeople(choice: PeopleChoice = {}): Promise<readonly string[] | undefined> {
  return choice.asSheet ? openOverlay('sheet', <selectorPage.View {...choice} />) : openPage(selectorPage, choice)
}
