import { IdCard } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { customContent } from '#client/chat/kinds/custom-content.ts'
import type { ViewProps } from '#client/chat/kinds/kind.ts'
import { openUser } from '#client/contacts/user-page/pages.ts'
import { readFileAddress } from '#common/files.ts'
import { readRecord, readText } from '#common/lenient.ts'
import { people } from '#im/people/people.ts'
import { Avatar } from '#ui/avatar.tsx'
import { texts } from '#ui/language.ts'
import css from './cards.module.css'

const t = texts({
  unknown: ['陌生的Tovrel友', 'Somebody on Tovrel'],
  card: ['电子名片', 'Contact card'],
})

/** Shows name and picture from the account's profile once it is loaded: the sender could have forged those in the message. */
export const ContactCardView = observer(function ContactCardView({ message }: ViewProps) {
  const { accountId, name, avatar } = readRecord(customContent(message).data)
  const id = /^\w{1,64}$/.exec(readText(accountId))?.[0] ?? ''
  const isKnown = people.user(id) !== undefined
  const shownName = isKnown ? people.nameOf(id) : readText(name).trim() || t.unknown
  return (
    <button type="button" className={css.contact} disabled={!id} onClick={() => openUser(id)}>
      <Avatar name={shownName} src={isKnown ? people.avatarOf(id) : readFileAddress(avatar)} seed={id} size={40} />
      <span>
        <strong>{shownName}</strong>
        <small>
          {t.card} {isKnown ? people.numberOf(id) : id}
        </small>
      </span>
      <IdCard />
    </button>
  )
})
