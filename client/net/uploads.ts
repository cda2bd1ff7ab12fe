import { extensionOf, sizeProblem, type UploadScene } from '#common/files.ts'
import { log } from '#platform/log.ts'
import { compressImageForUpload } from '#platform/pictures.ts'
import { say, texts } from '#ui/language.ts'
import { ask, dataOf } from './backend.ts'
import { putFile } from './put-file.ts'

interface UploadOptions {
  scene: UploadScene
  /** The file's own name, when the blob has none. */
  name?: string
  /** From 0 to 1. */
  onProgress?: (fraction: number) => void
  signal?: AbortSignal
}

const t = texts({
  notUploaded: ['文件上传失败，请稍后重试', 'The file could not be sent. Please try again later.'],
  noVideo: ['视频上传失败，请稍后重试', 'The video could not be sent. Please try again later.'],
})

const timeLimit = 120_000

/**
 * Sends a file straight to the storage, and through the backend when that fails. Throws an error whose message is
 * fit to show. Pictures of messages go as they are: the message already tells their size.
 */
export async function uploadFile(file: Blob, options: UploadOptions): Promise<{ url: string }> {
  const { scene, signal } = options
  const name = options.name ?? (file instanceof File ? file.name : '')
  const content = scene === 'message' ? file : await compressImageForUpload(file)
  const problem = sizeProblem(scene, content.size)
  if (problem) throw new Error(say(problem))
  const extension = content === file ? extensionOf(name) : 'jpg'
  try {
    return await uploadDirectly(content, extension, options)
  } catch (error) {
    signal?.throwIfAborted()
    log(`[OssUpload] 预签名直传出错: ${error instanceof Error ? error.message : error}，改用服务端上传`)
    return uploadViaBackend(content, `file.${extension}`, options)
  }
}

async function uploadDirectly(content: Blob, extension: string, { scene, onProgress, signal }: UploadOptions): Promise<{ url: string }> {
  const { url, uploadUrl, contentType, headers } = await dataOf(ask('GET /api/upload/oss/credential', { scene, ext: extension }, { signal }))
  if (!uploadUrl) throw new Error('上传凭证里没有 uploadUrl')
  if (!url) throw new Error('上传凭证里没有 url')
  await putFile(uploadUrl, content, { headers: { ...headers, 'content-type': contentType }, stallLimit: timeLimit, onProgress, signal })
  return { url }
}

async function uploadViaBackend(content: Blob, name: string, { scene, signal }: UploadOptions): Promise<{ url: string }> {
  const form = new FormData()
  form.append('file', content, name)
  const { url } = await dataOf(ask('POST /api/upload/oss/:scene', { scene }, { form, signal, timeLimit }))
  if (!url) throw new Error(t.notUploaded)
  return { url }
}

/** What the person reads when the media of a post could not be uploaded. */
export function uploadErrorText(error: unknown): string {
  const text = error instanceof Error ? error.message : ''
  if (/仅支持图片|only support pictures/.test(text)) return t.noVideo
  return /仅支持|only support/.test(text) ? text : t.notUploaded
}
