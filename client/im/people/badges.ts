import { type Fields, parseLooseBool, readInt, readJsonRecord, readList, readRecord, readText } from '#common/lenient.ts'

/** The badges beside a name. The service writes them into the extension of the profile. */
export interface Badges {
  vip: boolean
  level: number
  realNameVerified: boolean
  tags: readonly string[]
  /** A number that the account has bought, shown in place of its id. "" without one. */
  prettyNumber: string
  prettyIconLit: boolean
  /** People who read the account's posts may send it a friend request. */
  circleAddFriendEnabled: boolean
}

const firstValue = (fields: Fields, ...names: string[]) => names.map(name => fields[name]).find(value => value !== undefined && value !== null)

export function readBadges(serverExtension: string | undefined): Badges {
  const extension = readJsonRecord(serverExtension)
  const pretty = { ...extension, ...readRecord(extension.pretty) }
  const owned = parseLooseBool(pretty.hasPretty)
  return {
    vip: parseLooseBool(extension.vip),
    level: Math.min(100, Math.max(1, readInt(firstValue(extension, 'userLevel', 'level', 'rankLevel'), 1))),
    realNameVerified: parseLooseBool(firstValue(extension, 'realNameVerified', 'isRealNameVerified')),
    tags: [...new Set(readList(firstValue(extension, 'tags', 'userTags'), tag => readText(tag).trim()))].filter(Boolean),
    prettyNumber: owned ? readText(pretty.prettyNumber).trim() : '',
    prettyIconLit: owned && parseLooseBool(pretty.prettyIconLit),
    circleAddFriendEnabled: parseLooseBool(firstValue(extension, 'circleAddFriendEnabled', 'circleAddFriend') ?? true),
  }
}
