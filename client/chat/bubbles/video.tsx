import { Play } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { formatPlayTime } from '#client/media/viewer/play-time.ts'
import { openVideo } from '#client/media/viewer/viewer.tsx'
import type { FileAttachment } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { Progress } from '#ui/progress.tsx'
import css from './media.module.css'
import { frameOf, useFrame, useLocalFile, useUpload } from './media.ts'
import { pictureSize } from './picture-size.ts'

const t = texts({ play: ['播放视频', 'Play video'] })

export function Video({ message, file }: { message: Message; file: FileAttachment }) {
  const local = useLocalFile(message)
  const upload = useUpload(message)
  const address = local ?? file.url
  const frame = useFrame(message)
  return (
    <button
      ref={frame}
      type="button"
      className={css.frame}
      style={pictureSize(file)}
      aria-label={t.play}
      onClick={() => address && void openVideo({ ...file, url: address, small: () => frameOf(message.messageClientId) })}
    >
      {/* A moment into the film: the very first picture is often black, and phones draw none before it. */}
      {address && <StillVideo key={address} src={`${address}#t=0.1`} />}
      {upload === undefined ? (
        <span className={css.play}>
          <Play />
        </span>
      ) : (
        <Progress fraction={upload} />
      )}
      {Boolean(file.duration) && <span className={css.duration}>{formatPlayTime(file.duration ?? 0)}</span>}
    </button>
  )
}

export function StillVideo({ src }: { src: string }) {
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    const shown = video.current
    // Phones have few decoders, and give them back late.
    return () => {
      shown?.removeAttribute('src')
      shown?.load()
    }
  }, [])
  return <video ref={video} src={src} preload="metadata" muted playsInline tabIndex={-1} />
}
