import type { ReactNode } from 'react'
import { IconTile } from '#ui/icon-tile.tsx'
import css from './shortcuts.module.css'

/** What is opened most, side by side. */
export function Shortcuts({ children }: { children: ReactNode }) {
  return <div className={css.shortcuts}>{children}</div>
}

interface ShortcutProps {
  icon: ReactNode
  title: string
  badge?: string
  onTap: () => void
}

export function Shortcut({ icon, title, badge, onTap }: ShortcutProps) {
  return (
    <button type="button" onClick={onTap}>
      <IconTile>{icon}</IconTile>
      {badge && <i aria-hidden="true">{badge}</i>}
      {title}
    </button>
  )
}
