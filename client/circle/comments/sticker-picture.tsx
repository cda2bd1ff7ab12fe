import { ImageOff } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { openPictures } from '#client/media/viewer/viewer.tsx'
import { brokenPictures } from '#ui/broken-pictures.ts'
import { texts } from '#ui/language.ts'
import css from './comment-sheet.module.css'

const t = texts({ sticker: ['表情', 'Sticker'] })

/** A sticker in a comment. A tap opens it on the full screen. */
export const StickerPicture = observer(function StickerPicture({ url, size }: { url: string; size: number }) {
  const style = { width: size, height: size }
  if (brokenPictures.has(url)) return <ImageOff className={css.sticker} style={style} />
  return (
    <button type="button" className={css.sticker} style={style} aria-label={t.sticker} onClick={() => void openPictures([{ url }], 0)}>
      <img src={url} alt="" loading="lazy" onError={() => brokenPictures.add(url)} />
    </button>
  )
})
