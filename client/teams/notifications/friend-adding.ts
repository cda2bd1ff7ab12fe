import type { Team } from '#common/im/records.ts'
import { readJsonRecord, readText } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'

const t = texts({
  on: ['群主或管理员开启了群加好友', 'The owner or an admin enabled group friend adding'],
  off: ['群主或管理员关闭了群加好友', 'The owner or an admin disabled group friend adding'],
})

/**
 * Whether members may add each other as friends now; nothing when something else changed in the team. Where it was banned or
 * opened again, its extension comes along with whatever was changed there last.
 */
export function friendAddingText({ serverExtension, isTeamEffective }: Partial<Team>): string | undefined {
  const { lastOption, allowAddFriend } = readJsonRecord(serverExtension)
  if (lastOption !== 'allowAddFriend' || isTeamEffective !== undefined) return undefined
  const allowed = readText(allowAddFriend).toLowerCase()
  if (allowed === 'true' || allowed === '1') return t.on
  return allowed === 'false' || allowed === '0' ? t.off : undefined
}
