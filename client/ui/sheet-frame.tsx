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
  /** Left of the title. */
  start?: ReactNode
  /** In the place of the button that closes the sheet. */
  end?: ReactNode
  /** Stays in sight while the content scrolls: the one button that answers. */
  foot?: ReactNode
  /** A long list, which scrolls by itself; "half" leaves much of the page in sight, "tall" little. */
  fixed?: boolean | 'half' | 'tall'
  children: ReactNode
}

/** What a sheet is made of that asks for more than one tap. */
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
