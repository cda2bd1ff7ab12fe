import { Play } from 'lucide-react'
import type { FileAttachment } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import css from './media.module.css'
import { useLocalFile, useUpload } from './media.ts'
import { videoPage } from './pages.ts'
import { pictureSize } from './picture-size.ts'
import { Progress } from './progress.tsx'

const t = texts({ play: ['播放视频', 'Play video'] })

const minutes = (milliseconds: number): string => {
  const seconds = Math.round(milliseconds / 1000)
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

export function Video({ message, file }: { message: Message; file: FileAttachment }) {
  const local = useLocalFile(message)
  const upload = useUpload(message)
  const address = local ?? file.url
  return (
    <button
      type="button"
      className={css.frame}
      style={pictureSize(file)}
      aria-label={t.play}
      onClick={() => address && void openPage(videoPage, { address })}
    >
      {/* A moment into the film: the very first picture is often black, and phones draw none before it. */}
      {address && <video src={`${address}#t=0.1`} preload="metadata" muted playsInline tabIndex={-1} />}
      {upload === undefined ? (
        <span className={css.play}>
          <Play />
        </span>
      ) : (
        <Progress fraction={upload} />
      )}
      {Boolean(file.duration) && <span className={css.duration}>{minutes(file.duration ?? 0)}</span>}
    </button>
  )
}
