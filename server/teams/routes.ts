import { z } from 'zod'
import { imLimits } from '#common/im/limits.ts'
import type { Routes } from '#server/core/routes.ts'
import { Id, says } from '#server/core/schemas.ts'
import { requireRealName } from '#server/people/standing.ts'
import { createTeam } from './create-team.ts'
import { changeManagers } from './managers.ts'
import { longestTeamName, teamName } from './settings.ts'

/** The app names a team after everybody in it. */
const shortened = (name: string) => [...name].slice(0, longestTeamName).join('')

export function teamRoutes(route: Routes): void {
  const NewTeam = z.object({
    name: z.string().trim().transform(shortened).pipe(teamName),
    memberAccountIds: z
      .array(Id)
      .min(1, says('请选择群成员', 'Please choose the members'))
      .max(imLimits.newTeamMembers, says(`群成员最多${imLimits.newTeamMembers}人`, `A new group has at most ${imLimits.newTeamMembers} members`)),
  })
  route.on(
    'POST /api/team/create',
    NewTeam,
    async (tx, { account, input }) => {
      await requireRealName(tx, account)
      return { teamId: await createTeam(tx, account, input.name, input.memberAccountIds) }
    },
    'approach',
  )

  const Managers = z.object({ teamId: Id, memberAccountIds: z.array(Id).min(1).max(100), action: z.enum(['add', 'remove']) })
  route.on('POST /api/team/manager/update', Managers, (tx, { account, input: { teamId, memberAccountIds, action } }) =>
    changeManagers(tx, account, teamId, memberAccountIds, action === 'add'),
  )
}
