import { Camera, Folder, Image } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ChatActions } from '#client/chat/page/chat-actions.ts'
import { pickForChat } from '#client/media/picker/pick-pictures.ts'
import { pickFiles } from '#platform/pick-files.ts'
import { choose } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'

const t = texts({
  album: ['相册', 'Album'],
  camera: ['拍摄', 'Camera'],
  file: ['文件', 'File'],
  photo: ['拍照', 'Take photo'],
  video: ['摄像', 'Take video'],
})

export interface MoreAction {
  id: string
  label: () => string
  icon: ReactNode
  /** Left out where it does not fit the chat. */
  isFor?: (chat: ChatActions) => boolean
  run: (chat: ChatActions) => unknown
}

/** Everything behind the "+" of the input bar, in this order. */
const actions: readonly MoreAction[] = [
  { id: 'album', label: () => t.album, icon: <Image />, run: async chat => chat.sendFiles(await pickForChat()) },
  { id: 'camera', label: () => t.camera, icon: <Camera />, run: takePicture },
  { id: 'file', label: () => t.file, icon: <Folder />, run: async chat => chat.sendFiles(await pickFiles()) },
]

async function takePicture(chat: ChatActions): Promise<void> {
  const accept = await choose<'image/*' | 'video/*'>([
    { value: 'image/*', label: t.photo },
    { value: 'video/*', label: t.video },
  ])
  if (accept) await chat.sendFiles(await pickFiles({ accept, camera: true }))
}

const onePage = 8

export function morePages(chat: ChatActions, all = actions): MoreAction[][] {
  const fitting = all.filter(({ isFor }) => isFor?.(chat) ?? true)
  return Array.from({ length: Math.ceil(fitting.length / onePage) }, (_, page) => fitting.slice(page * onePage, (page + 1) * onePage))
}
