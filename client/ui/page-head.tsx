import type { ReactNode } from 'react'
import { IconTile } from './icon-tile.tsx'
import css from './page-head.module.css'

interface PageHeadProps {
  icon: ReactNode
  title: string
  /** A grey line below the title. */
  about: ReactNode
}

/** A heading with an icon, for pages whose title does not explain enough. */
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
