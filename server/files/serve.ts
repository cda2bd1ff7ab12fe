import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { App } from '#server/core/app.ts'
import type { Range } from '#server/core/file-store.ts'
import { Refusal } from '#server/core/refusal.ts'
import { isPrivate, isSigned, sceneOf, signedQuery } from './addresses.ts'
import { isPicture } from './pictures.ts'
import { checkSize, findFile, isShownInline, storeFile } from './store.ts'
import { findThumbnail, originalOf } from './thumbnails.ts'

type KeyRequest = FastifyRequest<{ Params: { '*': string }; Querystring: Record<string, string> }>

export function serveFiles(http: FastifyInstance, app: App): void {
  http.get('/files/*', async (request: KeyRequest, reply) => sendFile(app, request, reply))
  void http.register(async uploads => {
    uploads.removeAllContentTypeParsers()
    uploads.addContentTypeParser('*', (_request, _content, done) => done(null))
    uploads.put('/api/upload/file/*', async (request: KeyRequest, reply) => receiveFile(app, request, reply))
  })
}

/** The address alone carries the right to write this one file, once. */
async function receiveFile(app: App, request: KeyRequest, reply: FastifyReply): Promise<FastifyReply> {
  const key = request.params['*']
  if (!isSigned(app, 'write', key, request.query)) return reply.status(403).send()
  try {
    checkSize(sceneOf(key), Number(request.headers['content-length'] ?? 1))
    await storeFile(app, key, signedQuery.parse(request.query).owner, request.raw)
    return reply.status(200).send()
  } catch (error) {
    if (error instanceof Refusal) return reply.status(422).send(error.message)
    throw error
  }
}

async function sendFile(app: App, request: KeyRequest, reply: FastifyReply): Promise<FastifyReply> {
  const { query } = request
  const file = await findFile(app.db.read, request.params['*'])
  // Pictures of videos would need a decoder: the app draws the first frame itself.
  if (!file || 'vframe' in query) return reply.status(404).send()
  // Browsers draw whatever they can read, also what nobody has checked as a picture.
  if (request.headers['sec-fetch-dest'] === 'image' && !isPicture(file.type)) return reply.status(404).send()
  const closed = isPrivate(file.key)
  if (closed && !isSigned(app, 'read', file.key, query)) return reply.status(403).send()

  const asked = query.thumbnail ? await findThumbnail(app, file, query.thumbnail, query.tostatic === '1') : originalOf(app, file)
  if (!asked) return reply.status(404).send()
  const { type, size } = asked
  reply.headers({
    'content-type': type,
    'content-disposition': isShownInline(type) ? 'inline' : 'attachment',
    'x-content-type-options': 'nosniff',
    'cache-control': closed ? 'private, max-age=86400' : 'public, max-age=31536000, immutable',
    'access-control-allow-origin': '*',
    'accept-ranges': 'bytes',
    etag: `"${file.key}-${size}"`,
  })
  const range = readRange(request.headers.range, size)
  if (range === 'outside') return reply.status(416).header('content-range', `bytes */${size}`).send()
  if (range) reply.status(206).header('content-range', `bytes ${range.start}-${range.end}/${size}`)
  reply.header('content-length', range ? range.end - range.start + 1 : size)
  return reply.send(asked.read(range))
}

/** One range of bytes, as players ask for; anything else gets the whole file. */
function readRange(header: string | undefined, size: number): Range | 'outside' | undefined {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (!first && !last) return undefined
  const start = first ? Number(first) : Math.max(0, size - Number(last))
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1
  return start > end ? 'outside' : { start, end }
}
