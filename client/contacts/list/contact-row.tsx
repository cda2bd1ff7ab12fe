import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { bannedUsers } from '#im/people/banned-user-cache.ts'
import { people } from '#im/people/people.ts'
import { VipNameText } from '#im/people/vip-name-text.tsx'
import { presence } from '#im/presence/presence.ts'
import { Avatar } from '#ui/avatar.tsx'
import css from './contact-row.module.css'

/** One person in a list: avatar, name as I call them, and under an alias the nickname. */
export const ContactRow = observer(function ContactRow({ accountId, onTap }: { accountId: string; onTap: () => void }) {
  const nickname = people.nicknameOf(accountId)
  const state = bannedUsers.blockedText(accountId)
  useEffect(() => void bannedUsers.queryStatus(accountId), [accountId])
  return (
    <button type="button" className={css.row} onClick={onTap}>
      <Avatar name={nickname || accountId} src={people.avatarOf(accountId)} seed={accountId} size={42} online={presence.isOnline(accountId)} />
      <span className={css.texts}>
        <span className={css.name}>
          <VipNameText accountId={accountId} />
          {state && <span className={css.state}>{state}</span>}
        </span>
        {people.aliasOf(accountId) && nickname && <span className={css.nickname}>{nickname}</span>}
      </span>
    </button>
  )
})
