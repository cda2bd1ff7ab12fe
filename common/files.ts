import type { Text } from './text.ts'

const megabyte = 1024 * 1024

export interface SceneRule {
  takes: 'pictures' | 'pictures and videos' | 'everything'
  mostBytes: number
  /** True: files open only with a signed address. */
  isPrivate: boolean
}

/** Purposes for which the app uploads files, with the rules for each. */
export const uploadScenes = {
  avatar: { takes: 'pictures', mostBytes: 20 * megabyte, isPrivate: false },
  feedback: { takes: 'pictures', mostBytes: 20 * megabyte, isPrivate: true },
  idCard: { takes: 'pictures', mostBytes: 20 * megabyte, isPrivate: true },
  report: { takes: 'pictures', mostBytes: 20 * megabyte, isPrivate: true },
  appeal: { takes: 'pictures', mostBytes: 20 * megabyte, isPrivate: true },
  circle: { takes: 'pictures and videos', mostBytes: 200 * megabyte, isPrivate: false },
  message: { takes: 'everything', mostBytes: 200 * megabyte, isPrivate: false },
} as const satisfies Record<string, SceneRule>

/** Pixels. Larger pictures could fill a phone's memory. Long screenshots, which have up to 40 million, are still accepted. */
export const mostPixels = 50_000_000
/** Pixels. Limit for pictures that cannot be decoded line by line: all their pixels have to be in memory together. */
export const mostPixelsAtOnce = 16_000_000

/** Large files are uploaded in parts, at most this many. */
export const mostParts = 100

export type UploadScene = keyof typeof uploadScenes

/** Returns an error message if the file is empty or too large. */
export function sizeProblem(scene: UploadScene, bytes: number): Text | undefined {
  const { mostBytes } = uploadScenes[scene]
  const megabytes = mostBytes / megabyte
  if (bytes === 0) return ['文件是空的', 'This file is empty']
  if (bytes <= mostBytes) return undefined
  return scene === 'message'
    ? [`当前文件大小超出${megabytes}M发送限制，请重新选择`, `Oops! File size limit ${megabytes}M.`]
    : [`仅支持${megabytes}MB以内的文件`, `We only support files up to ${megabytes} MB`]
}

/** Returns the file extension in lower case, without the dot, or "". */
export function extensionOf(name: string): string {
  return /\.([a-z0-9]{1,8})$/i.exec(name)?.[1]?.toLowerCase() ?? ''
}

/** Matches addresses of uploaded files. Their length is limited, because messages and profiles contain them. */
const ownFile = /^\/files\/[a-zA-Z]{1,20}\/\d{6}\/[\w-]{1,40}(\.[a-z0-9]{1,8})?$/

/**
 * Returns the address of an uploaded file, without the query that signs or resizes it. Returns `undefined` for all other
 * addresses. Uploaded files have no host in their address, so that the server can move to another domain.
 */
export function readFileAddress(address: unknown): string | undefined {
  const bare = typeof address === 'string' ? address.split('?')[0] : undefined
  return bare && ownFile.test(bare) ? bare : undefined
}

/** Returns the address of a square thumbnail. Addresses outside this server stay unchanged. */
export function squareThumbnailUrl(address: string, side: number): string {
  const own = readFileAddress(address)
  return own ? `${address}${address === own ? '?' : '&'}thumbnail=${side}y${side}&imageView&tostatic=0` : address
}

/** Returns the address of a video's first frame, or "" for videos outside this server. */
export function videoCoverUrl(address: string): string {
  const own = readFileAddress(address)
  return own ? `${address}${address === own ? '?' : '&'}vframe=1` : ''
}

/** Permission to upload one file. */
export interface UploadCredential {
  objectKey: string
  /** Address of the uploaded file. */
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
    /** Uploads a file as form data. */
    'POST /api/upload/oss/:scene'(): { url: string; objectKey: string }
  }
}
