import { TeamAvatar } from '#client/teams/ban-appeal/team-avatar.tsx'
import type { Team } from '#common/im/records.ts'
import { ListRow } from '#ui/list-row.tsx'

interface TeamRowProps {
  team: Team
  onTap: (teamId: string) => void
}

/** One of the person's teams in a list. */
export function TeamRow({ team: { teamId, name, avatar, isTeamEffective }, onTap }: TeamRowProps) {
  const picture = <TeamAvatar teamId={teamId} name={name} src={avatar} size={44} isBanned={!isTeamEffective} />
  return <ListRow start={picture} title={name} arrow onTap={() => onTap(teamId)} />
}
