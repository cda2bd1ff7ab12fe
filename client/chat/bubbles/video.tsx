import { Play } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { formatPlayTime } from '#client/media/viewer/play-time.ts'
import { videoCoverUrl } from '#common/files.ts'
import type { FileAttachment } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { Picture } from '#ui/picture.tsx'
import css from './media.module.css'
import { useFrame, useLocalFile, useUpload } from './media.ts'
import { pictureSize } from './picture-size.ts'
import { Sending } from './sending.tsx'

const t = texts({ play: ['播放视频', 'Play video'] })

export const Video = observer(function Video({ message, file, onOpen }: { message: Message; file: FileAttachment; onOpen: () => void }) {
  const size = pictureSize(file)
  const cover = useLocalFile(message, size) ?? videoCoverUrl(file.url)
  const upload = useUpload(message)
  const frame = useFrame(message)
  return (
    <Sending message={message} fraction={upload}>
      <button ref={frame} type="button" className={css.frame} style={size} data-film aria-label={t.play} onClick={onOpen}>
        <Picture src={cover} />
        {upload === undefined && (
          <span className={css.play}>
            <Play />
          </span>
        )}
        {Boolean(file.duration) && <span className={css.duration}>{formatPlayTime(file.duration ?? 0)}</span>}
      </button>
    </Sending>
  )
})
