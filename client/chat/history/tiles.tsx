import { Download, Forward, MessageCircle, Play } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { useFrame } from '#client/chat/bubbles/media.ts'
import { imageThumbnailUrl } from '#client/chat/bubbles/picture-size.ts'
import { forward } from '#client/chat/forwarding/forwarding.tsx'
import { readFile } from '#client/chat/kinds/read-file.ts'
import { openPicture, openVideoMessage, viewerItemOf } from '#client/chat/messages/pictures.ts'
import { openChatAt } from '#client/chat/page/pages.ts'
import { formatPlayTime } from '#client/media/viewer/play-time.ts'
import { saveMedia } from '#client/media/viewer/save-media.ts'
import { videoCoverUrl } from '#common/files.ts'
import { MessageType } from '#common/im/records.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import type { Message } from '#im/sdk/types.ts'
import { choose } from '#ui/dialogs.tsx'
import { useLongPress } from '#ui/long-press.ts'
import { Picture } from '#ui/picture.tsx'
import css from './history.module.css'
import { t } from './history-texts.ts'

interface TileProps {
  message: Message
  session: ChatSession
}

export function PictureTile({ message, session, all }: TileProps & { all: readonly Message[] }) {
  const file = readFile(message.attachment)
  return (
    <Tile message={message} session={session} label={t.image} onTap={() => void openPicture(message, all)}>
      {file.url && <img src={imageThumbnailUrl(file.url, file)} alt="" loading="lazy" decoding="async" draggable={false} />}
    </Tile>
  )
}

export const VideoTile = observer(function VideoTile({ message, session }: TileProps) {
  const file = readFile(message.attachment)
  const cover = videoCoverUrl(file.url)
  return (
    <Tile message={message} session={session} label={t.video} onTap={() => void openVideoMessage(message)}>
      <Picture src={cover} loading="lazy" />
      <Play />
      {Boolean(file.duration) && <small>{formatPlayTime(file.duration ?? 0)}</small>}
    </Tile>
  )
})

/** A tap opens the picture or video. A long press opens a menu. */
function Tile({ message, session, label, onTap, children }: TileProps & { label: string; onTap: () => void; children: ReactNode }) {
  const frame = useFrame(message)
  const hold = useLongPress(() => void openChoices(session, message))
  return (
    <button ref={frame} type="button" className={css.tile} aria-label={label} {...hold} onClick={onTap}>
      {children}
    </button>
  )
}

async function openChoices(session: ChatSession, message: Message): Promise<void> {
  const run = await choose<() => unknown>([
    { value: () => openChatAt(session, message), label: t.find, icon: <MessageCircle /> },
    { value: () => forward([message], session.title), label: t.forward, icon: <Forward /> },
    { value: () => save(message), label: t.save, icon: <Download /> },
  ])
  await run?.()
}

async function save(message: Message): Promise<void> {
  const shown = viewerItemOf(message)
  await saveMedia(message.messageType === MessageType.video ? 'video' : 'image', shown)
  shown.release()
}
