import { observer } from 'mobx-react-lite'
import { teamNoticeText } from '#client/teams/notifications/notice-text.ts'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'
import type { ViewProps } from './kind.ts'
import { teamNotice } from './team-notice.ts'

export const TeamNoticeView = observer(function TeamNoticeView({ message, chat }: ViewProps) {
  if (!chat) return teamNotice.line(message)
  const { team } = chat.session
  return teamNoticeText(message, {
    self: session.accountId,
    team,
    nameOf: accountId => chat.session.nameOf(accountId),
    outsideNameOf: accountId => people.nameOf(accountId),
  })
})
