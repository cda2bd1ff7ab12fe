import { z } from 'zod'
import { imLimits } from '#common/im/limits.ts'
import { findBannedNameWord } from '#server/common-info/banned-words.ts'
import type { Routes } from '#server/core/routes.ts'
import { Id } from '#server/core/schemas.ts'
import { createTeam } from './create-team.ts'
import { changeManagers } from './managers.ts'

/** The app names a team after everybody in it. */
const shortened = (name: string) => [...name].slice(0, 30).join('')

export function teamRoutes(route: Routes): void {
  const NewTeam = z.object({
    name: z
      .string()
      .trim()
      .min(1, '请填写群名称')
      .refine(name => !findBannedNameWord(name), '群名称包含敏感词，请修改')
      .transform(shortened),
    memberAccountIds: z.array(Id).min(1, '请选择群成员').max(imLimits.newTeamMembers, `群成员最多${imLimits.newTeamMembers}人`),
  })
  route.on(
    'POST /api/team/create',
    NewTeam,
    async (tx, { account, input }) => ({ teamId: await createTeam(tx, account, input.name, input.memberAccountIds) }),
    'approach',
  )

  const Managers = z.object({ teamId: Id, memberAccountIds: z.array(Id).min(1).max(100), action: z.enum(['add', 'remove']) })
  route.on('POST /api/team/manager/update', Managers, (tx, { account, input: { teamId, memberAccountIds, action } }) =>
    changeManagers(tx, account, teamId, memberAccountIds, action === 'add'),
  )
}
