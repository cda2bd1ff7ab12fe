import { CheckCheck } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { openUser } from '#client/contacts/user-page/pages.ts'
import { useChatSession } from '#im/chat-cache/use-chat-session.ts'
import { PersonRow } from '#im/people/person-row.tsx'
import { im } from '#im/sdk/im.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { LineTabs } from '#ui/line-tabs.tsx'
import { LoadedView } from '#ui/loaded.tsx'
import { usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Empty } from '#ui/page-states.tsx'
import { PullToRefresh } from '#ui/pull-to-refresh.tsx'
import { RowGroup } from '#ui/rows.tsx'
import { Readers } from './readers.ts'

const t = texts({
  title: ['消息阅读状态', 'Message read status'],
  read: [(count: number) => `已读(${count})`, count => `Read (${count})`],
  unread: [(count: number) => `未读(${count})`, count => `Unread (${count})`],
  nobody: ['全部成员未读', 'All member unread'],
  everybody: ['全部成员已读', 'All member have read'],
})

export default observer(function ReadersPage({ message }: { message: Message }) {
  const readers = usePageModel(() => new Readers(message, im))
  const session = useChatSession(message.conversationId)
  const [tab, setTab] = useState<'read' | 'unread'>('unread')
  const shown = readers[tab]
  return (
    <Page title={t.title}>
      <PullToRefresh onRefresh={() => readers.receipt.refresh()} />
      <LineTabs
        tabs={[
          { key: 'read', label: t.read(readers.read.length) },
          { key: 'unread', label: t.unread(readers.unread.length) },
        ]}
        current={tab}
        onPick={setTab}
      />
      <LoadedView of={readers.receipt}>
        {() =>
          shown.length === 0 ? (
            <Empty icon={<CheckCheck />} text={tab === 'read' ? t.nobody : t.everybody} />
          ) : (
            <RowGroup>
              {shown.map(accountId => (
                <PersonRow
                  key={accountId}
                  accountId={accountId}
                  name={session.nameOf(accountId)}
                  onTap={session.mayOpenUser(accountId) ? () => openUser(accountId) : undefined}
                />
              ))}
            </RowGroup>
          )
        }
      </LoadedView>
    </Page>
  )
})
