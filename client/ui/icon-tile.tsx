import type { ReactNode } from 'react'
import css from './icon-tile.module.css'

/** An icon, or a letter, where other rows have an avatar; amber for the one that stands out. */
export function IconTile({ amber, children }: { amber?: boolean; children: ReactNode }) {
  return (
    <span className={css.tile} data-amber={amber || undefined}>
      {children}
    </span>
  )
}
