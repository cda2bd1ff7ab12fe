import { ChevronRight } from 'lucide-react'
import { TeamAvatar } from '#client/teams/ban-appeal/team-avatar.tsx'
import type { Team } from '#common/im/records.ts'
import css from './team-row.module.css'

interface TeamRowProps {
  team: Team
  onTap: (teamId: string) => void
}

/** A team of mine in a list. */
export function TeamRow({ team: { teamId, name, avatar, isTeamEffective }, onTap }: TeamRowProps) {
  return (
    <button type="button" className={css.team} onClick={() => onTap(teamId)}>
      <TeamAvatar teamId={teamId} name={name} src={avatar} size={44} isBanned={!isTeamEffective} />
      <span>{name}</span>
      <ChevronRight />
    </button>
  )
}
