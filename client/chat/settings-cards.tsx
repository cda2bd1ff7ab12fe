import { observer } from 'mobx-react-lite'
import { Fragment, type ReactNode } from 'react'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { RowGroup } from '#ui/rows.tsx'

export interface SettingsEntry {
  /** Whether this user sees the row. If missing, everybody does. */
  isFor?(session: ChatSession): boolean
  row(session: ChatSession): ReactNode
}

/** Shows the rows that are meant for this user, in cards. Leaves out empty cards. */
export const SettingsCards = observer(function SettingsCards({
  cards,
  session,
}: {
  cards: readonly (readonly SettingsEntry[])[]
  session: ChatSession
}) {
  return cards.map((entries, card) => {
    const seen = entries.filter(({ isFor }) => isFor?.(session) ?? true)
    return (
      seen.length > 0 && (
        <RowGroup key={card}>
          {seen.map(({ row }, index) => (
            <Fragment key={index}>{row(session)}</Fragment>
          ))}
        </RowGroup>
      )
    )
  })
})
