import { Download, Share2, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode, Ref } from 'react'
import { readFileAddress } from '#common/files.ts'
import { IconButton } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { usePage } from '#ui/navigation.tsx'
import { saveMedia } from './save-media.ts'
import { shareMedia } from './share-media.ts'
import css from './viewer.module.css'
import type { ViewerItem, ViewerOptions } from './viewer.tsx'

const t = texts({
  close: ['关闭', 'Close'],
  save: ['保存', 'Save'],
  share: ['分享', 'Share'],
})

interface ViewerFrameProps {
  ref: Ref<HTMLDivElement>
  title: string
  kind: 'image' | 'video'
  shown: ViewerItem
  options: ViewerOptions
  /** Hides the bars, so that only the picture or video is visible. */
  bare?: boolean
  /** Displayed above the buttons for saving and sharing. */
  controls?: ReactNode
  children: ReactNode
}

/**
 * Displays a picture or video in full screen on a black background, with a close button at the top and other actions at the
 * bottom.
 */
export const ViewerFrame = observer(function ViewerFrame(props: ViewerFrameProps) {
  const { ref, title, kind, shown, options, bare, controls, children } = props
  const { canSave = true, canShare = false } = options
  const page = usePage()
  const mayShare = canShare && readFileAddress(shown.url) !== undefined
  return (
    <div ref={ref} className={css.viewer} data-bare={bare || undefined}>
      <div className={css.ground} data-fades />
      {children}
      <header className={css.top} data-fades>
        <IconButton label={t.close} onTap={() => page.close()}>
          <X />
        </IconButton>
        <h1 id={page.titleId}>
          {shown.sender && <span>{shown.sender}</span>}
          {title}
        </h1>
      </header>
      {(controls || canSave || mayShare) && (
        <footer className={css.foot} data-fades>
          {controls}
          <div className={css.actions}>
            {canSave && (
              <button type="button" onClick={() => void saveMedia(kind, shown)}>
                <Download />
                {t.save}
              </button>
            )}
            {mayShare && (
              <button type="button" onClick={() => void shareMedia(kind, shown, page.signal)}>
                <Share2 />
                {t.share}
              </button>
            )}
          </div>
        </footer>
      )}
    </div>
  )
})
