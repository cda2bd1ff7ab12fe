import { AtSign, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { VList } from 'virtua'
import { ALL_MEMBERS } from '#common/im/ids.ts'
import { useChatSession } from '#im/chat-cache/use-chat-session.ts'
import { PersonRow } from '#im/people/person-row.tsx'
import { im } from '#im/sdk/im.ts'
import { IconButton } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { openOverlay, usePage } from '#ui/navigation.tsx'
import css from './mention-chooser.module.css'

const t = texts({
  title: ['选择提醒', 'Choose a reminder'],
  all: ['所有人', 'All'],
  close: ['关闭', 'Close'],
})

interface Addressed {
  account: string
  /** What stands behind the "@": everybody reads it, so it is no alias of mine. */
  name: string
}

/** Whom an "@" means; nothing when the person thought better of it. */
export function chooseMention(conversationId: string): Promise<Addressed | undefined> {
  return openOverlay<Addressed>('sheet', <MentionChooser conversationId={conversationId} />)
}

const MentionChooser = observer(function MentionChooser({ conversationId }: { conversationId: string }) {
  const page = usePage<Addressed>()
  const session = useChatSession(conversationId)
  const members = session.sortedMembers.filter(({ accountId }) => accountId !== im.account)
  return (
    <div className={css.chooser}>
      <header>
        <IconButton label={t.close} onTap={() => page.close()}>
          <X />
        </IconButton>
        <h2>{t.title}</h2>
      </header>
      <VList className={css.list} onScrollEnd={() => void session.fetchMembers()}>
        {session.mayMentionAll && (
          <button type="button" className={css.all} onClick={() => page.close({ account: ALL_MEMBERS, name: t.all })}>
            <span>
              <AtSign />
            </span>
            <b>{t.all}</b>
          </button>
        )}
        {members.map(({ accountId }) => (
          <PersonRow
            key={accountId}
            accountId={accountId}
            name={session.nameOf(accountId)}
            onTap={() => page.close({ account: accountId, name: session.publicNameOf(accountId) })}
          />
        ))}
      </VList>
    </div>
  )
})
