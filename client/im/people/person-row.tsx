import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { Tick } from '#ui/tick.tsx'
import { people } from './people.ts'
import { PersonAvatar } from './person-avatar.tsx'
import css from './person-row.module.css'
import { VipNameText } from './vip-name-text.tsx'

interface PersonRowProps {
  accountId: string
  /** What they are called here, such as in a team; else the name that I know them by. */
  name?: string
  /** Right beside the name: a role, the state of the account. */
  beside?: ReactNode
  /** A quiet line below; without one, the nickname of somebody to whom I gave another name. */
  detail?: ReactNode
  /** A value at the end, such as a time. */
  end?: ReactNode
  /** A button of its own at the end. */
  action?: ReactNode
  withPresence?: boolean
  /** Where people are picked: whether this one is. Who cannot be picked has no `onTap`. */
  picked?: boolean
  onTap?: () => void
}

/** Somebody in a list, on a white page or in a `RowGroup`. */
export const PersonRow = observer(function PersonRow(props: PersonRowProps) {
  const { accountId, name, beside, end, action, withPresence, picked, onTap } = props
  const { detail = !name && people.aliasOf(accountId) && people.nicknameOf(accountId) } = props
  const isPicking = picked !== undefined
  const content = (
    <>
      {isPicking && <Tick on={picked} />}
      <PersonAvatar accountId={accountId} size={isPicking ? 44 : 42} withPresence={withPresence && !isPicking} />
      <span className={css.texts}>
        <span className={css.name}>
          <VipNameText accountId={accountId} name={name} />
          {beside}
        </span>
        {detail && <span className={css.detail}>{detail}</span>}
      </span>
      {end && <span className={css.end}>{end}</span>}
    </>
  )
  return (
    <div className={css.row}>
      {onTap ? (
        <button type="button" className={css.person} aria-pressed={picked} onClick={onTap}>
          {content}
        </button>
      ) : (
        <div className={css.person}>{content}</div>
      )}
      {action && <span className={css.action}>{action}</span>}
    </div>
  )
})
