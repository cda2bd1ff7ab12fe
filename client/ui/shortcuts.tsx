import type { ComponentProps, ReactNode } from 'react'
import { IconTile } from './icon-tile.tsx'
import { RowGroup } from './rows.tsx'
import css from './shortcuts.module.css'

/** A card with tiles for the features that are used most. */
export function Shortcuts({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <RowGroup title={title}>
      <div className={css.shortcuts}>{children}</div>
    </RowGroup>
  )
}

interface ShortcutProps extends Pick<ComponentProps<typeof IconTile>, 'colour'> {
  icon: ReactNode
  title: string
  badge?: string
  onTap: () => void
}

export function Shortcut({ icon, colour, title, badge, onTap }: ShortcutProps) {
  return (
    <button type="button" onClick={onTap}>
      <IconTile colour={colour}>{icon}</IconTile>
      {badge && <i aria-hidden="true">{badge}</i>}
      {title}
    </button>
  )
}
