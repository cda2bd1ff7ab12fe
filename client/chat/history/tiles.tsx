import { MessageCircle, Play } from 'lucide-react'
import type { ReactNode } from 'react'
import { frameOf, useFrame } from '#client/chat/bubbles/media.ts'
import { imageThumbnailUrl } from '#client/chat/bubbles/picture-size.ts'
import { StillVideo } from '#client/chat/bubbles/video.tsx'
import { readFile } from '#client/chat/kinds/read-file.ts'
import { openPicture } from '#client/chat/messages/pictures.ts'
import { openChatAt } from '#client/chat/page/pages.ts'
import { formatPlayTime } from '#client/media/viewer/play-time.ts'
import { openVideo } from '#client/media/viewer/viewer.tsx'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import type { Message } from '#im/sdk/types.ts'
import { choose } from '#ui/dialogs.tsx'
import { useLongPress } from '#ui/long-press.ts'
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

export function VideoTile({ message, session }: TileProps) {
  const file = readFile(message.attachment)
  return (
    <Tile
      message={message}
      session={session}
      label={t.video}
      onTap={() => file.url && void openVideo({ ...file, small: () => frameOf(message.messageClientId) })}
    >
      {file.url && <StillVideo src={`${file.url}#t=0.1`} />}
      <Play />
      {Boolean(file.duration) && <small>{formatPlayTime(file.duration ?? 0)}</small>}
    </Tile>
  )
}

/** A tap opens it, a long one offers to go where it was sent. */
function Tile({ message, session, label, onTap, children }: TileProps & { label: string; onTap: () => void; children: ReactNode }) {
  const frame = useFrame(message)
  const hold = useLongPress(() => void offerToFind(session, message))
  return (
    <button ref={frame} type="button" className={css.tile} aria-label={label} {...hold} onClick={onTap}>
      {children}
    </button>
  )
}

async function offerToFind(session: ChatSession, message: Message): Promise<void> {
  if (await choose([{ value: true, label: t.find, icon: <MessageCircle /> }])) openChatAt(session, message)
}
