import type { ReactNode } from 'react'
import css from './icon-tile.module.css'

interface IconTileProps {
  /** Blue if missing. */
  colour?: 'amber' | 'green'
  children: ReactNode
}

/** An icon or a letter in a coloured square, for rows without an avatar. */
export function IconTile({ colour, children }: IconTileProps) {
  return (
    <span className={css.tile} data-colour={colour}>
      {children}
    </span>
  )
}
