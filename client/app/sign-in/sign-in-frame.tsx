import { ChevronLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { IconButton } from '#ui/button.tsx'
import { usePage } from '#ui/navigation.tsx'
import css from './sign-in-frame.module.css'
import { t } from './sign-in-texts.ts'

interface SignInFrameProps {
  title: string
  about?: string
  /** Missing on the sign-in page, which has no page beneath it. */
  onBack?: () => void
  onSubmit: () => void
  children: ReactNode
  foot?: ReactNode
}

/** The layout of the pages for signing in, registering, resetting the password, and appeals. */
export function SignInFrame({ title, about, onBack, onSubmit, children, foot }: SignInFrameProps) {
  const { titleId } = usePage()
  return (
    <div className={css.ground}>
      <div className={css.scroll}>
        {/* Decoration: floating speech bubbles. */}
        <div className={css.sky} aria-hidden="true">
          <div className={css.talk} data-aside={onBack ? true : undefined}>
            <i />
            <i />
            <i />
          </div>
        </div>
        <header className={css.bar} data-back>
          {onBack && (
            <IconButton label={t.back} onTap={onBack}>
              <ChevronLeft />
            </IconButton>
          )}
        </header>
        <div className={css.head} data-first={!onBack || undefined}>
          {!onBack && <img src="/icon.svg" alt="" />}
          <h1 id={titleId}>{title}</h1>
          {about && <p>{about}</p>}
        </div>
        <form
          noValidate
          onSubmit={event => {
            event.preventDefault()
            onSubmit()
          }}
        >
          {children}
        </form>
        {foot && <footer className={css.foot}>{foot}</footer>}
      </div>
    </div>
  )
}
