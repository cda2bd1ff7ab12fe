import { observer } from 'mobx-react-lite'
import type { ComponentProps } from 'react'
import { ListRow } from '#ui/list-row.tsx'
import { people } from './people.ts'
import { PersonAvatar } from './person-avatar.tsx'
import { VipNameText } from './vip-name-text.tsx'

interface PersonRowProps extends Omit<ComponentProps<typeof ListRow>, 'start' | 'title' | 'arrow'> {
  accountId: string
  /** The account's name in this place, such as in a team. Default: `people.nameOf`. */
  name?: string
  withPresence?: boolean
}

/** An account in a list. If the person gave it an alias, its nickname stands below, unless there is another `detail`. */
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
