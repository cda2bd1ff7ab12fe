import { Flag, Pin, Search, UserRoundPlus } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { AiPinSwitch } from '#client/chat/ai/ai-pin-switch.tsx'
import { ConversationSwitches } from '#client/chat/conversation-switches.tsx'
import { historyPage } from '#client/chat/history/pages.ts'
import { pinsPage } from '#client/chat/pins/pages.ts'
import { SettingsCards, type SettingsEntry } from '#client/chat/settings-cards.tsx'
import { openUser } from '#client/contacts/user-page/pages.ts'
import { mayBeReported, reportPage } from '#client/safety/reports/pages.ts'
import { createTeam } from '#client/teams/create/create-team.ts'
import { isPerson } from '#common/accounts.ts'
import type { ConversationId } from '#common/im/records.ts'
import { useChatSession } from '#im/chat-cache/use-chat-session.ts'
import { aiUsers } from '#im/people/ai-users.ts'
import { PersonRow } from '#im/people/person-row.tsx'
import { IconButton } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Row } from '#ui/rows.tsx'

const t = texts({
  title: ['聊天设置', 'Chat setting'],
  newTeam: ['和其他好友一起建群', 'Start a group with others'],
  pins: ['标记', 'Message mark'],
  history: ['查找聊天内容', 'Search Message'],
  report: ['举报', 'Report'],
})

/** The settings of a chat between two people. Each inner list is a card. */
const cards: readonly (readonly SettingsEntry[])[] = [
  [
    {
      row: ({ target }) => (
        <PersonRow
          accountId={target}
          onTap={() => openUser(target)}
          action={
            isPerson(target) && (
              <IconButton label={t.newTeam} onTap={() => void createTeam(target)}>
                <UserRoundPlus />
              </IconButton>
            )
          }
        />
      ),
    },
  ],
  [
    { row: ({ conversationId }) => <Row start={<Pin />} title={t.pins} onTap={() => void openPage(pinsPage, { conversationId })} /> },
    { row: ({ conversationId }) => <Row start={<Search />} title={t.history} onTap={() => void openPage(historyPage, { conversationId })} /> },
  ],
  [
    { row: ({ conversationId }) => <ConversationSwitches conversationId={conversationId} /> },
    { isFor: ({ target }) => aiUsers.mayPin(target), row: ({ target }) => <AiPinSwitch accountId={target} /> },
  ],
  [
    {
      isFor: ({ target }) => mayBeReported(target),
      row: ({ target }) => (
        <Row start={<Flag />} title={t.report} onTap={() => void openPage(reportPage, { targetType: 'user', targetId: target })} />
      ),
    },
  ],
]

export default observer(function ChatSettingsPage({ conversationId }: { conversationId: ConversationId }) {
  const session = useChatSession(conversationId)
  return (
    <Page title={t.title}>
      <SettingsCards cards={cards} session={session} />
    </Page>
  )
})
