import { observer } from 'mobx-react-lite'
import { PersonRow } from '#im/people/person-row.tsx'
import type { Picks } from './picks.ts'

/** An observer of its own, so that a tap draws one row and not the list. */
export const PickRow = observer(function PickRow({ accountId, picks }: { accountId: string; picks: Picks }) {
  return <PersonRow accountId={accountId} picked={picks.has(accountId)} onTap={() => picks.toggle(accountId)} />
})
