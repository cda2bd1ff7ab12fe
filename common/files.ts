import type { Text } from './text.ts'

const megabyte = 1024 * 1024

interface SceneRule {
  takes: 'pictures' | 'pictures and videos' | 'everything'
  mostBytes: number
  /** Only for whoever holds a signed address. */
  isPrivate: boolean
}

/** What a file is uploaded for. */
export const uploadScenes = {
  avatar: { takes: 'pictures', mostBytes: 20 * megabyte, isPrivate: false },
  feedback: { takes: 'pictures', mostBytes: 20 * megabyte, isPrivate: true },
  idCard: { takes: 'pictures', mostBytes: 20 * megabyte, isPrivate: true },
  report: { takes: 'pictures', mostBytes: 20 * megabyte, isPrivate: true },
  appeal: { takes: 'pictures', mostBytes: 20 * megabyte, isPrivate: true },
  circle: { takes: 'pictures and videos', mostBytes: 200 * megabyte, isPrivate: false },
  message: { takes: 'everything', mostBytes: 200 * megabyte, isPrivate: false },
} as const satisfies Record<string, SceneRule>

/** A few kilobytes can hold a picture that fills the memory of every phone it is shown on. The longest screenshots have some 40 million points. */
export const mostPoints = 50_000_000

/** A file may come in so many. */
export const mostParts = 100

export type UploadScene = keyof typeof uploadScenes

/** What is wrong with a file of this size, or nothing. */
export function sizeProblem(scene: UploadScene, bytes: number): Text | undefined {
  const { mostBytes } = uploadScenes[scene]
  const megabytes = mostBytes / megabyte
  if (bytes === 0) return ['文件是空的', 'This file is empty']
  if (bytes <= mostBytes) return undefined
  return scene === 'message'
    ? [`当前文件大小超出${megabytes}M发送限制，请重新选择`, `Oops! File size limit ${megabytes}M.`]
    : [`仅支持${megabytes}MB以内的文件`, `We only support files up to ${megabytes} MB`]
}

/** Without a dot, in lower case; "" when the name has none. */
export function extensionOf(name: string): string {
  return /\.([a-z0-9]{1,8})$/i.exec(name)?.[1]?.toLowerCase() ?? ''
}

/** No longer than we make them: they stand in records that everybody is sent. */
const ownFile = /^\/files\/[a-zA-Z]{1,20}\/\d{6}\/[\w-]{1,40}(\.[a-z0-9]{1,8})?$/

/**
 * Our own files are known by an address without a host, so that they stay where they are when the server moves.
 * What stands behind the "?" only opens or shrinks them.
 */
export function readOwnFile(address: unknown): string | undefined {
  const bare = typeof address === 'string' ? address.split('?')[0] : undefined
  return bare && ownFile.test(bare) ? bare : undefined
}

/** A small square version of a picture of our own; others come as they are. */
export function squareVersion(address: string, side: number): string {
  const own = readOwnFile(address)
  return own ? `${address}${address === own ? '?' : '&'}thumbnail=${side}y${side}&imageView&tostatic=0` : address
}

/** The first picture of a video of our own; "" for others. */
export function videoCoverUrl(address: string): string {
  const own = readOwnFile(address)
  return own ? `${address}${address === own ? '?' : '&'}vframe=1` : ''
}

/** A place in the storage that takes one file. */
export interface UploadCredential {
  objectKey: string
  /** Where the file can be read afterwards. */
  url: string
  uploadUrl: string
  method: 'PUT'
  contentType: string
  /** ISO time. */
  expiration: string
  headers: Record<string, string>
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/upload/oss/credential'(file: { scene: UploadScene; ext?: string }): UploadCredential
    /** Takes a form with the file. */
    'POST /api/upload/oss/:scene'(): { url: string; objectKey: string }
  }
}
