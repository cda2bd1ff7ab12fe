import { type Fields, parseLooseBool, readInt, readJsonRecord, readList, readRecord, readText } from '#common/lenient.ts'

/** The marks beside a name, as the service wrote them into the profile. */
export interface Badges {
  vip: boolean
  level: number
  realNameVerified: boolean
  tags: readonly string[]
  /** A number that was bought and stands in place of the account; "" without one. */
  prettyNumber: string
  prettyIconLit: boolean
  /** Whoever reads their posts may ask for their friendship. */
  circleAddFriendEnabled: boolean
}

/** Of several names for a value, the first that is there. */
const first = (fields: Fields, ...names: string[]) => names.map(name => fields[name]).find(value => value !== undefined && value !== null)

export function readBadges(serverExtension: string | undefined): Badges {
  const extension = readJsonRecord(serverExtension)
  const pretty = { ...extension, ...readRecord(extension.pretty) }
  const owned = parseLooseBool(pretty.hasPretty)
  return {
    vip: parseLooseBool(extension.vip),
    level: Math.min(100, Math.max(1, readInt(first(extension, 'userLevel', 'level', 'rankLevel'), 1))),
    realNameVerified: parseLooseBool(first(extension, 'realNameVerified', 'isRealNameVerified')),
    tags: [...new Set(readList(first(extension, 'tags', 'userTags'), tag => readText(tag).trim()))].filter(Boolean),
    prettyNumber: owned ? readText(pretty.prettyNumber).trim() : '',
    prettyIconLit: owned && parseLooseBool(pretty.prettyIconLit),
    circleAddFriendEnabled: parseLooseBool(first(extension, 'circleAddFriendEnabled', 'circleAddFriend') ?? true),
  }
}
