import { Readable } from 'node:stream'
import { fileURLToPath } from 'node:url'
import type { FileAttachment } from '#common/im/records.ts'
import type { App } from '#server/core/app.ts'
import { newKey } from '#server/files/addresses.ts'
import { storeFile } from '#server/files/store.ts'

/** Stores one of the sample drawings as an upload of the account. */
export async function storeDrawing(app: App, ownerId: string, scene: 'avatar' | 'circle' | 'message', name: string): Promise<FileAttachment> {
  const { default: sharp } = await import('sharp')
  const isFace = scene === 'avatar'
  const drawn = sharp(fileURLToPath(new URL(`./${isFace ? 'faces' : 'pictures'}/${name}.svg`, import.meta.url)), { density: 130 })
  const ext = isFace ? 'png' : 'jpg'
  const key = newKey(scene, ext, app.clock.now())
  const picture = isFace ? drawn.resize(400).png() : drawn.resize(1080).jpeg({ quality: 88 })
  const { data, info } = await picture.toBuffer({ resolveWithObject: true })
  await storeFile(app, key, ownerId, Readable.from([data]))
  return { url: `/files/${key}`, name: `${name}.${ext}`, ext, size: info.size, width: info.width, height: info.height }
}
