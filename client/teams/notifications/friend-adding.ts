import type { Team } from '#common/im/records.ts'
import { readJsonRecord, readText } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'

const t = texts({
  on: ['群主或管理员开启了群加好友', 'The owner or an admin enabled group friend adding'],
  off: ['群主或管理员关闭了群加好友', 'The owner or an admin disabled group friend adding'],
})

/**
 * Returns a notice if the event changes whether members may add each other as friends. Events for a ban of the team repeat the
 * last changed setting, and are ignored.
 */
export function friendAddingText({ serverExtension, isTeamEffective }: Partial<Team>): string | undefined {
  const { lastOption, allowAddFriend } = readJsonRecord(serverExtension)
  if (lastOption !== 'allowAddFriend' || isTeamEffective !== undefined) return undefined
  const allowed = readText(allowAddFriend).toLowerCase()
  if (allowed === 'true' || allowed === '1') return t.on
  return allowed === 'false' || allowed === '0' ? t.off : undefined
}
