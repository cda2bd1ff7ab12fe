import { chooseChatsToShare, type Shared, share, showShareResult } from '#client/chat/sharing.ts'
import { extensionOf } from '#common/files.ts'
import type { ConversationId } from '#common/im/records.ts'
import { im } from '#im/sdk/im.ts'
import type { Message } from '#im/sdk/types.ts'
import { log } from '#platform/log.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'
import type { ViewerItem } from './viewer.tsx'

const t = texts({
  imageWorking: ['图片处理中...', 'Sending the picture...'],
  videoWorking: ['视频处理中...', 'Sending the video...'],
})

/** Sends an uploaded picture or video to chats that the person chooses. Shows no result if the viewer was closed meanwhile. */
export async function shareMedia(kind: 'image' | 'video', shown: ViewerItem, viewer: AbortSignal): Promise<void> {
  const chats = await chooseChatsToShare()
  if (!chats) return
  showAppToast(t[`${kind}Working`])
  const sent = await sendInto(chats, kind, shown).catch(error => {
    log(`[Viewer] ${shown.url} was not shared: ${error}`)
    return { count: 0 }
  })
  if (!viewer.aborted) showShareResult(sent)
}

async function sendInto(chats: readonly ConversationId[], kind: 'image' | 'video', shown: ViewerItem): Promise<Shared> {
  const size = await sizeOf(shown.url)
  return share(chats, () => messageOf(kind, shown, size))
}

async function sizeOf(url: string): Promise<number> {
  const { ok, headers } = await fetch(url, { method: 'HEAD' })
  if (!ok) throw new Error('媒体内容缺失')
  return Number(headers.get('content-length'))
}

/** Creates a message with the address of the existing file, so that nothing is uploaded again. */
function messageOf(kind: 'image' | 'video', { url, width = 0, height = 0, duration = 0 }: ViewerItem, size: number): Message {
  const name = `${kind}.${extensionOf(url) || { image: 'jpg', video: 'mp4' }[kind]}`
  const { localFile, ...message } =
    kind === 'image' ? im.createImageMessage(new Blob(), name, width, height) : im.createVideoMessage(new Blob(), name, duration, width, height)
  return { ...message, attachment: { ...message.attachment, url, size } as Message['attachment'] }
}
