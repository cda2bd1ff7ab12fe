import { IdCard } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { attempt } from '#im/attempt.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { im } from '#im/sdk/im.ts'
import { texts } from '#ui/language.ts'
import { Row } from '#ui/rows.tsx'
import { editText } from '#ui/text-sheet.tsx'
import css from './team-settings.module.css'

const t = texts({
  nickname: ['我在群里的昵称', 'My nickname in Team'],
  detail: ['设置我在本群的昵称', 'What I am called here'],
  title: ['设置群昵称', 'Nickname in the team'],
  enter: ['请输入群昵称', 'Enter a nickname'],
  ok: ['确定', 'OK'],
  failed: ['设置失败', 'Setting failed'],
})

export const MyNickname = observer(function MyNickname({ session: { target, me } }: { session: ChatSession }) {
  const value = me?.teamNick ?? ''
  const save = (nick: string) => attempt(() => im.call('updateTeamMemberNick', { teamId: target, accountId: im.account, nick }), t.failed)
  const edit = () => void editText({ title: t.title, label: t.nickname, placeholder: t.enter, ok: t.ok, value, maxLength: 30, save })
  return (
    <Row
      start={<IdCard />}
      title={t.nickname}
      detail={t.detail}
      end={value && <span className={css.nickname}>{value}</span>}
      arrow={!value}
      onTap={edit}
    />
  )
})
