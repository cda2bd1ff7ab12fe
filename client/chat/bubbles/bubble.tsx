import type { CSSProperties, ReactNode } from 'react'
import type { Kind } from '#client/chat/kinds/kind.ts'
import type { BubbleStyle } from '#common/bubble-styles.ts'
import css from './bubble.module.css'

interface BubbleProps {
  frame?: Kind['frame']
  style: BubbleStyle
  own: boolean
  children: ReactNode
}

/** Draws the content of a message in the sender's bubble style. Pictures and videos have no bubble. */
export function Bubble({ frame, style, own, children }: BubbleProps) {
  if (frame === 'none') return children
  if (frame === 'quiet') return <div className={css.quiet}>{children}</div>
  const { type, selfBgColor, receiveBgColor, textColor, borderRadius } = style
  const look = { '--bubble': own ? selfBgColor : receiveBgColor, '--corner': `${borderRadius}px`, ...(own && { color: textColor }) }
  const isDark = own && textColor === '#ffffff'
  return (
    <div className={css.bubble} data-own={own || undefined} data-dark={isDark || undefined} data-type={type} style={look as CSSProperties}>
      {children}
    </div>
  )
}
