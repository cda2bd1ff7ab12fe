import { observer } from 'mobx-react-lite'
import { teamNoticeText } from '#client/teams/notifications/notice-text.ts'
import { session } from '#im/session.ts'
import type { ViewProps } from './kind.ts'

export const TeamNoticeView = observer(function TeamNoticeView({ message, chat }: ViewProps) {
  return teamNoticeText(message, { self: session.accountId, team: chat.session.team, nameOf: accountId => chat.session.nameOf(accountId) })
})
