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
  /** A small line under the title. */
  subtitle?: ReactNode
  /** Right of the title. */
  actions?: ReactNode
  /** False on pages that nothing lies beneath. */
  back?: boolean
  /** Something new is made here: a cross leads away from it. */
  closes?: boolean
  /** Stands over the content while that scrolls, such as a `FloatingButton`. */
  floating?: ReactNode
  /** Stays at the foot while the content scrolls. */
  footer?: ReactNode
  /** white: forms and lists without cards; fading: what begins with a portrait; night: what shines; sky: what lives. */
  ground?: 'page' | 'white' | 'fading' | 'night' | 'sky'
  /** Colours the top, behind everything else. */
  wash?: ReactNode
  /** A breath of colour in the title bar, for the pages behind the tabs. */
  tinted?: boolean
  /** The content scrolls by itself. */
  fixed?: boolean
  children: ReactNode
}

/** The frame of every page: title bar, scrolling content, foot. */
export const Page = observer(function Page(props: PageProps) {
  const page = usePage()
  const { title, subtitle, actions, back = true, closes, floating, footer, ground = 'page', wash, tinted, fixed, children } = props
  return (
    <div className={css.page} data-ground={ground}>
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
