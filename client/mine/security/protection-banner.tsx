import type { ReactNode } from 'react'
import css from './protection-banner.module.css'

interface ProtectionBannerProps {
  icon: ReactNode
  title: string
  about: string
  /** Whether it protects. */
  state: string
  /** Of a child, not of the account. */
  ofChild?: boolean
}

/** At the top of a page about what keeps somebody safe. */
export function ProtectionBanner({ icon, title, about, state, ofChild }: ProtectionBannerProps) {
  return (
    <header className={css.banner} data-of-child={ofChild || undefined}>
      {icon}
      <span>
        <b>{title}</b>
        <small>{about}</small>
      </span>
      <i>{state}</i>
    </header>
  )
}
