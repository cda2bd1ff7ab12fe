import { type Benefit, benefitOf } from '#common/vip.ts'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'

/** Returns what the person gets, with VIP or without. Observable. */
export const ownBenefit = <Name extends Benefit>(name: Name) => benefitOf(name, people.badgesOf(session.accountId).vip)
