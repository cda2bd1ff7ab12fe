import { randomInt } from 'node:crypto'
import { imLimits } from '#common/im/limits.ts'
import { MemberRole, TeamNoticeType } from '#common/im/records.ts'
import type { Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { addMembers, findInvitable, insertMembers } from './members.ts'
import { teamRecord } from './records.ts'

export async function createTeam(tx: Tx, account: string, name: string, accountIds: readonly string[]): Promise<string> {
  const invited = await findInvitable(
    tx,
    account,
    [...new Set(accountIds)].filter(id => id !== account),
  )
  if (invited.length === 0) refuse(['创建群组失败', 'The group could not be created'])
  const row = { id: await chooseTeamId(tx), name, ownerId: account, memberLimit: imLimits.newTeamMembers, createdAt: tx.now, updatedAt: tx.now }
  const team = await tx.insertInto('teams').values(row).returningAll().executeTakeFirstOrThrow()
  await insertMembers(tx, team.id, [account], { role: MemberRole.owner })
  await tx.deliver(account, 'onTeamCreated', { team: await teamRecord(tx, team.id) })
  await addMembers(tx, team, invited, { by: account, type: TeamNoticeType.invite, targetIds: invited, inviterId: account })
  return team.id
}

/** Ten digits, since no account or phone number has that many. */
async function chooseTeamId(tx: Tx): Promise<string> {
  for (;;) {
    const id = String(randomInt(1_000_000_000, 10_000_000_000))
    if (!(await tx.selectFrom('teams').select('id').where('id', '=', id).executeTakeFirst())) return id
  }
}
