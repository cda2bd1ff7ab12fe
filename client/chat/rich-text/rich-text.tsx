import { type ReactNode, useMemo } from 'react'
import { openUser } from '#client/contacts/user-page/pages.ts'
import { ALL_MEMBERS } from '#common/im/ids.ts'
import type { Mentions } from './mentions.ts'
import { confirmExternalLink, openPhoneNumber } from './open-piece.tsx'
import { cutText, type Piece } from './pieces.ts'
import css from './rich-text.module.css'

/** So many emoji, with nothing else, are drawn large. */
const fewEmoji = 3

/** A message's text: emoji drawn, links, phone numbers and names to tap. */
export function RichText({ text, mentions }: { text: string; mentions?: Mentions }) {
  const pieces = useMemo(() => cutText(text, mentions), [text, mentions])
  const isLarge = pieces.length <= fewEmoji && pieces.every(({ kind }) => kind === 'emoji')
  return (
    <span className={css.text} data-large={isLarge || undefined}>
      {pieces.map(draw)}
    </span>
  )
}

function draw(piece: Piece, index: number): ReactNode {
  const { kind, text } = piece
  const tap = tapOf(piece)
  if (kind === 'text') return text
  if (kind === 'emoji' || !tap) {
    return (
      <span key={index} className={kind === 'emoji' ? css.emoji : css.tappable} data-kind={kind}>
        {text}
      </span>
    )
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button would not break over lines with the text around it
    <span
      key={index}
      className={css.tappable}
      data-kind={kind}
      role="link"
      tabIndex={0}
      onClick={tap}
      onKeyDown={event => event.key === 'Enter' && tap()}
    >
      {text}
    </span>
  )
}

function tapOf(piece: Piece): (() => void) | undefined {
  if (piece.kind === 'link') return () => void confirmExternalLink(piece.text)
  if (piece.kind === 'phone') return () => void openPhoneNumber(piece.text)
  if (piece.kind === 'mention' && piece.account !== ALL_MEMBERS) return () => openUser(piece.account)
  return undefined
}
