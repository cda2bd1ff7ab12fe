import type { ReactNode } from 'react'
import css from './icon-tile.module.css'

interface IconTileProps {
  /** Blue, unless it is another one. */
  colour?: 'amber' | 'green'
  children: ReactNode
}

/** An icon, or a letter, where other rows have an avatar. */
export function IconTile({ colour, children }: IconTileProps) {
  return (
    <span className={css.tile} data-colour={colour}>
      {children}
    </span>
  )
}
