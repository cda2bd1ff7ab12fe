import { mkdir, rename, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { App } from '#server/core/app.ts'
import { isPicture, openPicture } from './pictures.ts'
import { placeOf } from './store.ts'
import type { FileRow } from './tables.ts'

/** Few sizes, so that nobody can fill the disk with them; the next larger one answers. Shapes are rounded to fifths. */
const sides = [120, 240, 360, 480, 720, 1080]
const largestSide = 1080
const smallAnimation = 2 * 1024 * 1024

interface Box {
  width: number
  height: number
  fit: 'inside' | 'cover'
}

/** Small versions of one file lie together. */
export const thumbnailFolder = (app: App, key: string): string => join(app.settings.dataDir, 'thumbnails', key)

/**
 * "180x180" fits the picture into the box; "72y180" fills it, and of what stands over shows the beginning. Answers a
 * file that was made when it was first asked for, or nothing: the original never stands in for a small version, since
 * it may cost a phone all its memory.
 */
export async function findThumbnail(app: App, file: FileRow, asked: string): Promise<{ place: string; type: string; size: number } | undefined> {
  const box = readBox(asked)
  if (!box || !isPicture(file.type)) return undefined
  const original = placeOf(app, file.key)
  if (file.type === 'image/gif' && (await isSmallAnimation(file, original))) return { ...file, place: original }
  const place = join(thumbnailFolder(app, file.key), `${box.width}x${box.height}.${box.fit}.webp`)
  const size = (await sizeOf(place)) ?? (await makeOnce(original, place, box))
  return size > 0 ? { place, type: 'image/webp', size } : undefined
}

function readBox(asked: string): Box | undefined {
  const [, width, mode, height] = /^(\d{1,5})([xyz])(\d{1,5})$/.exec(asked) ?? []
  if (!mode) return undefined
  const [short = 0, long = 0] = [Number(width), Number(height)].sort((a, b) => a - b)
  const side = sides.find(one => one >= long) ?? largestSide
  if (mode === 'x') return { width: side, height: side, fit: 'inside' }
  const other = (side / 5) * Math.max(1, Math.round((5 * short) / long))
  return Number(width) > Number(height) ? { width: side, height: other, fit: 'cover' } : { width: other, height: side, fit: 'cover' }
}

/** It would stand still in a small version. */
async function isSmallAnimation({ size }: FileRow, place: string): Promise<boolean> {
  if (size > smallAnimation) return false
  const opened = await openPicture(place).catch(() => undefined)
  return opened !== undefined && Math.max(opened.width, opened.height) <= largestSide
}

const sizeOf = (place: string): Promise<number | undefined> =>
  stat(place).then(
    ({ size }) => size,
    () => undefined,
  )

const running = new Map<string, Promise<number>>()

function makeOnce(original: string, place: string, box: Box): Promise<number> {
  const work = running.get(place) ?? make(original, place, box).finally(() => running.delete(place))
  running.set(place, work)
  return work
}

/** Of a picture that cannot be drawn an empty file remains, so that nobody tries again. */
async function make(original: string, place: string, box: Box): Promise<number> {
  const small = await draw(original, box).catch(() => Buffer.alloc(0))
  await mkdir(dirname(place), { recursive: true })
  await writeFile(`${place}.new`, small)
  await rename(`${place}.new`, place)
  return small.length
}

async function draw(original: string, box: Box): Promise<Buffer> {
  const { picture } = await openPicture(original)
  return picture
    .rotate()
    .resize({ ...box, position: 'top', withoutEnlargement: true })
    .webp({ quality: 80 })
    .toBuffer()
}
