import type { ReactNode } from 'react'
import css from './icon-tile.module.css'

/** An icon, or a letter, where other rows have an avatar. */
export function IconTile({ children }: { children: ReactNode }) {
  return <span className={css.tile}>{children}</span>
}
