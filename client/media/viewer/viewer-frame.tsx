import { Download, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode, Ref } from 'react'
import { saveFile } from '#platform/save-file.ts'
import { IconButton } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { usePage } from '#ui/navigation.tsx'
import { showAppToast } from '#ui/toast.tsx'
import css from './viewer.module.css'

const t = texts({
  close: ['关闭', 'Close'],
  save: ['保存', 'Save'],
  saving: ['已开始保存', 'Saving'],
})

interface ViewerFrameProps {
  ref: Ref<HTMLDivElement>
  title: string
  /** What is saved, and what is said when that fails. */
  url: string
  notSaved: string
  /** Leaves nothing but the picture. */
  bare?: boolean
  /** Above what can be done with it. */
  controls?: ReactNode
  children: ReactNode
}

/** What fills the screen lies on black, between a bar with the way back and one with what can be done with it. */
export const ViewerFrame = observer(function ViewerFrame({ ref, title, url, notSaved, bare, controls, children }: ViewerFrameProps) {
  const page = usePage()
  const save = () =>
    saveFile(url, `tovrel-${Date.now()}`).then(
      saved => saved && showAppToast(t.saving),
      () => showAppToast(notSaved),
    )
  return (
    <div ref={ref} className={css.viewer} data-bare={bare || undefined}>
      <div className={css.ground} data-fades />
      {children}
      <header className={css.top} data-fades>
        <IconButton label={t.close} onTap={() => page.close()}>
          <X />
        </IconButton>
        <h1>{title}</h1>
      </header>
      <footer className={css.foot} data-fades>
        {controls}
        <button type="button" className={css.action} onClick={() => void save()}>
          <Download />
          {t.save}
        </button>
      </footer>
    </div>
  )
})
