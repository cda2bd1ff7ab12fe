import { ChevronLeft, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { IconButton } from './button.tsx'
import { texts } from './language.ts'
import { usePage } from './navigation.tsx'
import css from './page.module.css'

const t = texts({ back: ['返回', 'Back'], close: ['关闭', 'Close'] })

interface PageProps {
  title?: ReactNode
  /** A small line below the title. */
  subtitle?: ReactNode
  /** Buttons to the right of the title. */
  actions?: ReactNode
  /** Whether there is a back button. False for the lowest page. */
  back?: boolean
  /** For pages that create something: shows a cross instead of the back arrow. */
  closes?: boolean
  /** Displayed above the scrolling content, such as a `FloatingButton`. */
  floating?: ReactNode
  /** Stays at the bottom while the content scrolls. */
  footer?: ReactNode
  /** Background. white: forms and lists without cards. fading: profiles. night: the lottery. sky: virtual pets. */
  background?: 'page' | 'white' | 'fading' | 'night' | 'sky'
  /** A soft colour behind the top of the page, such as an `AvatarWash`. */
  wash?: ReactNode
  /** Adds a light colour to the title bar, for the main tabs. */
  tinted?: boolean
  /** The page does not scroll, because its content does. */
  fixed?: boolean
  children: ReactNode
}

/** The frame of every page: title bar, scrolling content and footer. */
export const Page = observer(function Page(props: PageProps) {
  const page = usePage()
  const { title, subtitle, actions, back = true, closes, floating, footer, background = 'page', wash, tinted, fixed, children } = props
  return (
    <div className={css.page} data-background={background}>
      {wash && <div className={css.wash}>{wash}</div>}
      <header className={css.bar} data-tinted={tinted || undefined}>
        <div className={css.side} data-back>
          {back && (
            <IconButton label={closes ? t.close : t.back} onTap={() => page.back()}>
              {closes ? <X /> : <ChevronLeft />}
            </IconButton>
          )}
        </div>
        <div className={css.middle}>
          {title && <h1 id={back ? page.titleId : undefined}>{title}</h1>}
          {subtitle && <div className={css.subtitle}>{subtitle}</div>}
        </div>
        <div className={css.side} data-end>
          {actions}
        </div>
      </header>
      <main className={css.body} data-fixed={fixed || undefined}>
        {children}
      </main>
      {floating}
      {footer && <footer className={css.footer}>{footer}</footer>}
    </div>
  )
})
