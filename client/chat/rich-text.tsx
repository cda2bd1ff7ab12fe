import { type ReactNode, useMemo } from 'react'
import { openUser } from '#client/contacts/user-page/pages.ts'
import { ALL_MEMBERS } from '#common/im/ids.ts'
import type { Mentions } from './rich-text/mentions.ts'
import { confirmExternalLink, openPhoneNumber } from './rich-text/open-piece.tsx'
import { cutText, type Piece } from './rich-text/pieces.ts'
import css from './rich-text/rich-text.module.css'

/** A message with up to this many emoji, and nothing else, shows them larger. */
const fewEmoji = 3
/** Characters. Longer addresses are cut off, since their beginning shows where they lead. */
const longestLink = 200

interface RichTextProps {
  text: string
  mentions?: Mentions
  /** Called when the user taps the name in a mention. */
  onMention?: (accountId: string) => void
}

/** The text of a message, with emoji, and with links, phone numbers and mentions to tap. */
export function RichText({ text, mentions, onMention = openUser }: RichTextProps) {
  const pieces = useMemo(() => cutText(text, mentions), [text, mentions])
  const isLarge = pieces.length <= fewEmoji && pieces.every(({ kind }) => kind === 'emoji')
  return (
    <span className={css.text} data-large={isLarge || undefined}>
      {pieces.map((piece, index) => draw(piece, index, tapOf(piece, onMention)))}
    </span>
  )
}

function draw({ kind, text }: Piece, index: number, tap: (() => void) | undefined): ReactNode {
  if (kind === 'text') return text
  if (kind === 'emoji' || !tap) {
    return (
      <span key={index} className={kind === 'emoji' ? css.emoji : css.tappable} data-kind={kind}>
        {text}
      </span>
    )
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button would not wrap with the text around it
    <span
      key={index}
      className={css.tappable}
      data-kind={kind}
      role="link"
      tabIndex={0}
      onClick={tap}
      onKeyDown={event => event.key === 'Enter' && tap()}
    >
      {kind === 'link' && text.length > longestLink ? `${text.slice(0, longestLink)}…` : text}
    </span>
  )
}

function tapOf(piece: Piece, onMention: (accountId: string) => void): (() => void) | undefined {
  if (piece.kind === 'link') return () => void confirmExternalLink(piece.text)
  if (piece.kind === 'phone') return () => void openPhoneNumber(piece.text)
  if (piece.kind === 'mention' && piece.account !== ALL_MEMBERS) return () => onMention(piece.account)
  return undefined
}
