import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useFrame } from '#client/chat/bubbles/media.ts'
import { imageThumbnailUrl } from '#client/chat/bubbles/picture-size.ts'
import type { FileAttachment } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'
import { texts } from '#ui/language.ts'
import { Picture } from '#ui/picture.tsx'
import css from './stickers.module.css'
import { StillSticker } from './still-sticker.tsx'

const t = texts({ sticker: ['表情', 'Sticker'] })

/** A sticker in a chat. All have the same size, and animated ones move. */
export const StickerPicture = observer(function StickerPicture({
  message,
  file,
  onOpen,
}: {
  message: Message
  file: FileAttachment
  onOpen: () => void
}) {
  const address = imageThumbnailUrl(file.url, { width: 120, height: 120 })
  const [isThere, setThere] = useState(false)
  return (
    <button ref={useFrame(message)} type="button" className={css.sent} aria-label={t.sticker} onClick={onOpen}>
      {/* The still version appears first. It is small, and already loaded if the sticker was chosen on this device. */}
      {!isThere && <StillSticker url={file.url} />}
      <Picture src={address} decoding="sync" onLoad={() => setThere(true)} />
    </button>
  )
})
