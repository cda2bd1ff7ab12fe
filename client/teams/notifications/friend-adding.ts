import type { Team } from '#common/im/records.ts'
import { readJsonRecord, readText } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'

const t = texts({
  on: ['群主或管理员开启了群加好友', 'The owner or an admin enabled group friend adding'],
  off: ['群主或管理员关闭了群加好友', 'The owner or an admin disabled group friend adding'],
})

/**
 * Says whether members may now add each other as friends. Undefined if something else has changed. Ignores events for a ban of
 * the team, since these also contain the setting that was changed last.
 */
export function friendAddingText({ serverExtension, isTeamEffective }: Partial<Team>): string | undefined {
  const { lastOption, allowAddFriend } = readJsonRecord(serverExtension)
  if (lastOption !== 'allowAddFriend' || isTeamEffective !== undefined) return undefined
  const allowed = readText(allowAddFriend).toLowerCase()
  if (allowed === 'true' || allowed === '1') return t.on
  return allowed === 'false' || allowed === '0' ? t.off : undefined
}
