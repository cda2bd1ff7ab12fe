import { observer } from 'mobx-react-lite'
import { PersonRow } from '#im/people/person-row.tsx'
import type { Picks } from './picks.ts'

/** A component of its own, so that a tap renders only this row and not the whole list. */
export const PickRow = observer(function PickRow({ accountId, picks }: { accountId: string; picks: Picks }) {
  return <PersonRow accountId={accountId} picked={picks.has(accountId)} onTap={() => picks.toggle(accountId)} />
})
