import { mostPoints, sizeProblem } from '#common/files.ts'
import { im } from '#im/sdk/im.ts'
import type { Im, Message } from '#im/sdk/types.ts'
import { compressImageForUpload, toJpeg } from '#platform/pictures.ts'
import { readVideo } from '#platform/videos.ts'
import { say, texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'
import type { Sender } from './sending.ts'

const t = texts({
  tooManyPoints: ['图片太大，请裁剪后再发送', 'This picture is too large. Please crop it first.'],
})

const shownEverywhere = ['image/jpeg', 'image/png', 'image/gif', 'image/webp', 'image/avif']

/** A message with a picked file: pictures become what every phone can show, and what this one cannot read goes as a file. A text says why not. */
export async function messageOfFile(
  file: File,
  im: Pick<Im, 'createImageMessage' | 'createVideoMessage' | 'createFileMessage'>,
): Promise<Message | string> {
  const problem = sizeProblem('message', file.size)
  if (problem) return say(problem)
  if (file.type.startsWith('image/')) {
    const picture = shownEverywhere.includes(file.type) ? await compressImageForUpload(file) : await toJpeg(file)
    const size = picture && (await pictureSize(picture))
    if (size && size.width * size.height > mostPoints) return t.tooManyPoints
    if (size) return im.createImageMessage(picture, nameFor(file, picture), size.width, size.height)
  }
  if (file.type.startsWith('video/')) {
    const facts = await readVideo(file)
    if (facts) return im.createVideoMessage(file, file.name, facts.duration, facts.width, facts.height)
  }
  return im.createFileMessage(file, file.name)
}

/** Compression may have made a JPEG of it. */
const nameFor = (file: File, sent: Blob) => (sent.type === file.type ? file.name : file.name.replace(/\.\w+$|$/, '.jpg'))

async function pictureSize(file: Blob): Promise<{ width: number; height: number } | undefined> {
  const picture = await createImageBitmap(file).catch(() => undefined)
  if (!picture) return undefined
  const { width, height } = picture
  picture.close()
  return { width, height }
}

/** Pictures, videos or other files, each as a message of its own. */
export function sendFiles(sender: Sender, files: readonly File[]): Promise<void> {
  const sent = (underWay.get(sender) ?? Promise.resolve()).then(async () => {
    for (const file of files) {
      const message = await messageOfFile(file, im)
      if (typeof message === 'string') showAppToast(message)
      else await sender.send(message)
    }
  })
  underWay.set(
    sender,
    sent.catch(() => undefined),
  )
  return sent
}

/** A large picture takes a while to be made smaller: what is picked after it waits, so that all arrive in their order. */
const underWay = new WeakMap<Sender, Promise<void>>()
