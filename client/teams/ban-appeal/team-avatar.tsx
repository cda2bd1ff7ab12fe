import { Ban } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { Avatar } from '#ui/avatar.tsx'
import { texts } from '#ui/language.ts'
import css from './team-avatar.module.css'

const t = texts({ banned: ['封禁', 'Banned'] })

interface TeamAvatarProps {
  teamId: string
  name: string
  src?: string
  size: number
  isBanned?: boolean
}

/** The avatar of a team in a list, with a label if the team is banned. */
export const TeamAvatar = observer(function TeamAvatar({ teamId, name, src, size, isBanned }: TeamAvatarProps) {
  return (
    <span className={css.team}>
      <Avatar ofTeam name={name} src={src} seed={teamId} size={size} />
      {isBanned && (
        <span className={css.banned}>
          <Ban />
          {t.banned}
        </span>
      )}
    </span>
  )
})
