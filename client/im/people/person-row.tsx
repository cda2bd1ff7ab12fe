import { observer } from 'mobx-react-lite'
import type { ComponentProps } from 'react'
import { ListRow } from '#ui/list-row.tsx'
import { people } from './people.ts'
import { PersonAvatar } from './person-avatar.tsx'
import { VipNameText } from './vip-name-text.tsx'

interface PersonRowProps extends Omit<ComponentProps<typeof ListRow>, 'start' | 'title' | 'arrow'> {
  accountId: string
  /** What they are called here, such as in a team; else the name that I know them by. */
  name?: string
  withPresence?: boolean
}

/** Somebody in a list. Without a detail, below stands the nickname of whom I gave another name. */
export const PersonRow = observer(function PersonRow({ accountId, name, withPresence, ...row }: PersonRowProps) {
  const { detail = !name && people.aliasOf(accountId) && people.nicknameOf(accountId) } = row
  return (
    <ListRow
      {...row}
      start={<PersonAvatar accountId={accountId} size={row.picked === undefined ? 42 : 44} withPresence={withPresence} />}
      title={<VipNameText accountId={accountId} name={name} />}
      detail={detail}
    />
  )
})
