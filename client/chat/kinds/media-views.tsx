import { FileCard } from '#client/chat/bubbles/file-card.tsx'
import { Picture } from '#client/chat/bubbles/picture.tsx'
import { Video } from '#client/chat/bubbles/video.tsx'
import { Voice } from '#client/chat/bubbles/voice.tsx'
import { openPicture, openVideoMessage } from '#client/chat/messages/pictures.ts'
import { isSticker } from '#client/chat/stickers/sticker.ts'
import { StickerPicture } from '#client/chat/stickers/sticker-picture.tsx'
import type { ViewProps } from './kind.ts'
import { readFile } from './read-file.ts'

export function ImageView({ message, chat, shownWith }: ViewProps) {
  const file = readFile(message.attachment)
  const Shown = isSticker(file) ? StickerPicture : Picture
  return <Shown message={message} file={file} onOpen={() => void openPicture(message, chat?.pages.list.messages ?? shownWith)} />
}
export const VideoView = ({ message }: ViewProps) => (
  <Video message={message} file={readFile(message.attachment)} onOpen={() => void openVideoMessage(message)} />
)
export const AudioView = ({ message, chat }: ViewProps) => <Voice message={message} file={readFile(message.attachment)} chat={chat} />
export const FileView = ({ message }: ViewProps) => <FileCard message={message} file={readFile(message.attachment)} />
