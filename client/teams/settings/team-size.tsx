import { UsersRound } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { isNearlyFull, TeamFill } from '#client/teams/expansion/team-fill.tsx'
import type { Team } from '#common/im/records.ts'
import { texts } from '#ui/language.ts'
import { Row } from '#ui/rows.tsx'
import css from './team-settings.module.css'

const t = texts({
  size: ['群规模', 'Size'],
  people: [(count: number, limit: number) => `${count}/${limit} 人`, (count, limit) => `${count}/${limit} people`],
})

/** Shows the number of members and the limit. A tap opens the page that sells a higher limit. */
export const TeamSize = observer(function TeamSize({ team, onTap }: { team: Team; onTap: () => void }) {
  return (
    <div className={css.size} data-nearly-full={isNearlyFull(team) || undefined}>
      <Row start={<UsersRound />} title={t.size} detail={t.people(team.memberCount, team.memberLimit)} end={<TeamFill team={team} />} onTap={onTap} />
    </div>
  )
})
