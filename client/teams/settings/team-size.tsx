import { UsersRound } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { Team } from '#common/im/records.ts'
import { texts } from '#ui/language.ts'
import { Row } from '#ui/rows.tsx'
import css from './team-settings.module.css'

const t = texts({
  size: ['群规模', 'Size'],
  people: [(count: number, limit: number) => `${count}/${limit} 人`, (count, limit) => `${count}/${limit} people`],
})

const nearlyFull = 0.8

/** How many people are in the team, of those that it can hold. */
export const TeamSize = observer(function TeamSize({ team: { memberCount, memberLimit } }: { team: Team }) {
  const share = memberLimit < 1 ? 0 : Math.min(memberCount / memberLimit, 1)
  return (
    <div className={css.size} data-full={share > nearlyFull || undefined}>
      <Row
        start={<UsersRound />}
        title={t.size}
        detail={t.people(memberCount, memberLimit)}
        end={<i className={css.bar} style={{ ['--share' as string]: `${share * 100}%` }} />}
      />
    </div>
  )
})
