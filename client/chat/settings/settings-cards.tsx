import { observer } from 'mobx-react-lite'
import { Fragment, type ReactNode } from 'react'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { RowGroup } from '#ui/rows.tsx'

export interface SettingsEntry {
  /** Who sees it; without it, everybody. */
  isFor?(session: ChatSession): boolean
  row(session: ChatSession): ReactNode
}

/** White cards with the rows that are meant for me; a card without any is left out. */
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
