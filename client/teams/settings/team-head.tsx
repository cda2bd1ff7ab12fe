import { observer } from 'mobx-react-lite'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { Avatar } from '#ui/avatar.tsx'
import { texts } from '#ui/language.ts'
import css from './team-settings.module.css'

const t = texts({ number: [(teamId: string) => `群号：${teamId}`, teamId => `Team ID: ${teamId}`] })

export const TeamHead = observer(function TeamHead({ session: { target, title, team } }: { session: ChatSession }) {
  return (
    <div className={css.head}>
      <Avatar name={title} src={team?.avatar} seed={target} size={56} />
      <div>
        <h2>{title}</h2>
        <p>{t.number(target)}</p>
      </div>
    </div>
  )
})
