import { X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { IconButton } from './button.tsx'
import { texts } from './language.ts'
import { usePage } from './navigation.tsx'
import css from './sheet.module.css'

const t = texts({ close: ['关闭', 'Close'] })

interface SheetFrameProps {
  title: ReactNode
  /** Displayed to the left of the title. */
  start?: ReactNode
  /** Displayed to the right of the title, instead of the close button. */
  end?: ReactNode
  /** Stays at the bottom while the content scrolls, such as the button that confirms. */
  foot?: ReactNode
  /**
   * The content scrolls by itself, such as a long list. The sheet has a fixed height: "half" is low, "tall" fills most of the
   * screen.
   */
  fixed?: boolean | 'half' | 'tall'
  children: ReactNode
}

/** Title bar, content and footer of a sheet. */
export const SheetFrame = observer(function SheetFrame({ title, start, end, foot, fixed, children }: SheetFrameProps) {
  const sheet = usePage()
  return (
    <div className={css.frame}>
      <header className={css.head}>
        {start}
        <h2 id={sheet.titleId}>{title}</h2>
        {end ?? (
          <IconButton label={t.close} onTap={() => sheet.back()}>
            <X />
          </IconButton>
        )}
      </header>
      <div className={css.content} data-fixed={fixed || undefined}>
        {children}
      </div>
      {foot && <footer className={css.foot}>{foot}</footer>}
    </div>
  )
})
