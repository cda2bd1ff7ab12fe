import { AtSign } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { VList } from 'virtua'
import { nameMatches } from '#client/contacts/find/name-matches.ts'
import { contactList } from '#client/contacts/list/contact-list.ts'
import { ALL_MEMBERS } from '#common/im/ids.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { aiUsers } from '#im/people/ai-users.ts'
import { PersonRow } from '#im/people/person-row.tsx'
import { im } from '#im/sdk/im.ts'
import { IconTile } from '#ui/icon-tile.tsx'
import { texts } from '#ui/language.ts'
import { ListRow } from '#ui/list-row.tsx'
import { openOverlay, usePage } from '#ui/navigation.tsx'
import { SearchField } from '#ui/search-field.tsx'
import { SheetFrame } from '#ui/sheet-frame.tsx'

const t = texts({
  title: ['选择提醒', 'Choose a reminder'],
  all: ['所有人', 'All'],
  search: ['搜索', 'Search'],
})

interface Addressed {
  account: string
  /** The name after the "@". All members read it, so it must not be the user's private alias for the person. */
  name: string
}

/** Lets the user choose whom an "@" mentions. If nobody is chosen, resolves with the text typed after the "@". */
export async function chooseMention(session: ChatSession): Promise<Addressed | string> {
  let typed = ''
  const keep = (text: string) => {
    typed = text
  }
  return (await openOverlay<Addressed>('sheet', <MentionChooser session={session} onType={keep} />)) ?? typed
}

interface MentionChooserProps {
  session: ChatSession
  onType: (text: string) => void
}

const MentionChooser = observer(function MentionChooser({ session, onType }: MentionChooserProps) {
  const page = usePage<Addressed>()
  const [text, setText] = useState('')
  const [isComposing, setComposing] = useState(false)
  const matchesText = (name: string) => !text.startsWith(' ') && nameMatches(name, text, contactList.spell ?? (name => name))
  const offersAll = session.may('mentionAll') && matchesText(t.all)
  const isOffered = ({ accountId }: { accountId: string }) =>
    accountId !== im.account && [session.nameOf(accountId), session.publicNameOf(accountId)].some(matchesText)
  const members = [...aiUsers.mentionable, ...session.sortedMembers].filter(isOffered)
  const choose = (accountId: string) => page.close({ account: accountId, name: session.publicNameOf(accountId) })
  const chooseAll = () => page.close({ account: ALL_MEMBERS, name: t.all })
  const isNobody = !offersAll && members.length === 0 && !session.hasMoreMembers && contactList.spell !== undefined

  useEffect(() => void contactList.loadSpelling(), [])
  useEffect(() => {
    if (text) void session.fetchAllMembers()
  }, [text, session])
  // Closes the list if no name fits. The "@" then belongs to something else, such as an e-mail address.
  useEffect(() => {
    if (text && isNobody && !isComposing) page.close()
  }, [text, isNobody, isComposing, page])

  const type = (text: string) => {
    setText(text)
    onType(text)
  }
  return (
    <SheetFrame title={t.title} fixed>
      <div onCompositionStart={() => setComposing(true)} onCompositionEnd={() => setComposing(false)}>
        <SearchField
          value={text}
          onChange={type}
          placeholder={t.search}
          onSearch={() => {
            const [first] = members
            if (first) choose(first.accountId)
            else if (offersAll) chooseAll()
          }}
        />
      </div>
      <VList onScrollEnd={() => void session.fetchMembers()}>
        {offersAll && (
          <ListRow
            start={
              <IconTile>
                <AtSign />
              </IconTile>
            }
            title={t.all}
            onTap={chooseAll}
          />
        )}
        {members.map(({ accountId }) => (
          <PersonRow key={accountId} accountId={accountId} name={session.nameOf(accountId)} onTap={() => choose(accountId)} />
        ))}
      </VList>
    </SheetFrame>
  )
})
