import { Ban } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { openUser } from '#client/contacts/user-page/pages.ts'
import { toggleBlocked } from '#client/contacts/user-page/user-actions.ts'
import type { ConversationId } from '#common/im/records.ts'
import { useChatSession } from '#im/chat-cache/use-chat-session.ts'
import { people } from '#im/people/people.ts'
import { PersonRow } from '#im/people/person-row.tsx'
import { texts } from '#ui/language.ts'
import { Page } from '#ui/page.tsx'
import { SwitchRow } from '#ui/rows.tsx'
import { ConversationSwitches } from './conversation-switches.tsx'
import { SettingsCards, type SettingsEntry } from './settings-cards.tsx'

const t = texts({
  title: ['聊天设置', 'Chat setting'],
  block: ['加入黑名单', 'Block'],
})

/** Everything that can be set in a chat of two, card by card. */
const cards: readonly (readonly SettingsEntry[])[] = [
  [{ row: ({ target }) => <PersonRow accountId={target} onTap={() => openUser(target)} /> }],
  [{ row: ({ conversationId }) => <ConversationSwitches conversationId={conversationId} /> }],
  [{ row: ({ target }) => <SwitchRow start={<Ban />} title={t.block} on={people.isBlocked(target)} onChange={() => toggleBlocked(target)} /> }],
]

export default observer(function ChatSettingsPage({ conversationId }: { conversationId: ConversationId }) {
  const session = useChatSession(conversationId)
  return (
    <Page title={t.title}>
      <SettingsCards cards={cards} session={session} />
    </Page>
  )
})
