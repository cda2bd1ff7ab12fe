import type { Team } from '#common/im/records.ts'
import css from './team-fill.module.css'

type Size = Pick<Team, 'memberCount' | 'memberLimit'>

const shareOf = ({ memberCount, memberLimit }: Size) => (memberLimit < 1 ? 0 : Math.min(memberCount / memberLimit, 1))
export const isNearlyFull = (team: Size): boolean => shareOf(team) > 0.8

/** A bar that shows how full a team is. Red above 80 %. */
export function TeamFill({ team }: { team: Size }) {
  return <i className={css.bar} data-nearly-full={isNearlyFull(team) || undefined} style={{ ['--share' as string]: `${shareOf(team) * 100}%` }} />
}
