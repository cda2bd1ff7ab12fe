import type { ReactNode } from 'react'
import { IconTile } from './icon-tile.tsx'
import css from './page-head.module.css'

interface PageHeadProps {
  icon: ReactNode
  title: string
  /** A quiet line below. */
  about: ReactNode
}

/** What a page is for, where its title alone does not say it. */
export function PageHead({ icon, title, about }: PageHeadProps) {
  return (
    <header className={css.head}>
      <IconTile>{icon}</IconTile>
      <span>
        <b>{title}</b>
        <small>{about}</small>
      </span>
    </header>
  )
}
