import { ChevronRight } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { teamInfoPage } from '#client/teams/info/pages.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { Avatar } from '#ui/avatar.tsx'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import css from './team-settings.module.css'

const t = texts({ number: [(teamId: string) => `群号：${teamId}`, teamId => `Team ID：${teamId}`] })

export const TeamHead = observer(function TeamHead({ session: { conversationId, target, title, team } }: { session: ChatSession }) {
  return (
    <button type="button" className={css.head} onClick={() => void openPage(teamInfoPage, { conversationId })}>
      <Avatar ofTeam name={title} src={team?.avatar} seed={target} size={56} />
      <span>
        <b>{title}</b>
        <small>{t.number(target)}</small>
      </span>
      <ChevronRight />
    </button>
  )
})
