import type { ReactNode } from 'react'
import css from './protection-banner.module.css'

interface ProtectionBannerProps {
  icon: ReactNode
  title: string
  about: string
  /** Says whether the protection is on. */
  state: string
  /** True for youth mode, which has its own colours. */
  ofChild?: boolean
}

/** The banner at the top of the pages for security and youth mode. */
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
