import { type Benefit, benefitOf } from '#common/vip.ts'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'

/** Returns a benefit as it applies to this person, such as a limit that is higher for VIPs. Observable. */
export const ownBenefit = <Name extends Benefit>(name: Name) => benefitOf(name, people.badgesOf(session.accountId).vip)
