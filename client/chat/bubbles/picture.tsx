import { ImageOff } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { FileAttachment } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'
import { brokenPictures } from '#ui/broken-pictures.ts'
import { texts } from '#ui/language.ts'
import { Progress } from '#ui/progress.tsx'
import css from './media.module.css'
import { useFrame, useLocalFile, useUpload } from './media.ts'
import { imageThumbnailUrl, pictureSize } from './picture-size.ts'

const t = texts({ picture: ['图片', 'Picture'] })

export const Picture = observer(function Picture({ message, file, onOpen }: { message: Message; file: FileAttachment; onOpen: () => void }) {
  const size = pictureSize(file)
  const local = useLocalFile(message, { width: size.width * 2, height: size.height * 2 })
  const upload = useUpload(message)
  const address = local ?? imageThumbnailUrl(file.url, file)
  const frame = useFrame(message)
  const isMissing = address ? brokenPictures.has(address) : !message.localFile
  return (
    <button ref={frame} type="button" className={css.frame} style={size} aria-label={t.picture} onClick={onOpen}>
      {isMissing && <ImageOff className={css.missing} />}
      {!isMissing && address && <img src={address} alt="" decoding="async" draggable={false} onError={() => brokenPictures.add(address)} />}
      {upload !== undefined && <Progress fraction={upload} />}
    </button>
  )
})
