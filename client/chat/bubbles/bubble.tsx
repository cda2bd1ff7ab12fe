import type { ReactNode } from 'react'
import type { Kind } from '#client/chat/kinds/kind.ts'
import css from './bubble.module.css'

interface BubbleProps {
  frame: Kind['frame']
  own: boolean
  followed?: boolean
  children: ReactNode
}

/** What was said, in the sender's bubble; pictures and videos stand without one. */
export function Bubble({ frame, own, followed, children }: BubbleProps) {
  if (frame === 'none') return children
  return (
    <div className={css.bubble} data-own={own || undefined} data-followed={followed || undefined} data-quiet={frame === 'quiet' || undefined}>
      {children}
    </div>
  )
}
