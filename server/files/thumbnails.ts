import { mkdir, rename, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Metadata } from 'sharp'
import type { App } from '#server/core/app.ts'
import { isPicture, placeOf } from './store.ts'
import type { FileRow } from './tables.ts'

/** Few sizes, so that nobody can fill the disk with them; the next larger one answers. */
const sides = [120, 240, 360, 480, 720, 1080]
const smallAnimation = 2 * 1024 * 1024

type Fit = 'inside' | 'cover'

const placeOfSmall = (app: App, key: string, side: number, fit: Fit) => join(app.settings.dataDir, 'thumbnails', `${key}.${side}.${fit}.webp`)

/** Wherever small versions of this file may lie. */
export const thumbnailPlaces = (app: App, key: string): string[] =>
  sides.flatMap(side => [placeOfSmall(app, key, side, 'inside'), placeOfSmall(app, key, side, 'cover')])

/** A small file of these kinds can hold a picture that takes gigabytes; the others are read line by line. */
function mustBeUnpacked({ width, height, format, isProgressive }: Metadata): boolean {
  return width * height > 16_000_000 && (isProgressive || format === 'gif' || format === 'heif')
}

const running = new Map<string, Promise<string | undefined>>()

/**
 * "180x180" fits the picture into the box, "180y180" covers it. Answers the place of a small still picture, made
 * when it is first asked for; nothing when the original does as well.
 */
export function thumbnailPlace(app: App, file: FileRow, asked: string): Promise<string | undefined> {
  const [, width, mode, height] = /^(\d{1,5})([xyz])(\d{1,5})$/.exec(asked) ?? []
  if (!mode || !isPicture(file.type) || (file.type === 'image/gif' && file.size <= smallAnimation)) return Promise.resolve(undefined)
  const wanted = Math.max(Number(width), Number(height))
  const side = sides.find(one => one >= wanted) ?? 1080
  const fit = mode === 'x' ? 'inside' : 'cover'
  const place = placeOfSmall(app, file.key, side, fit)
  const work = running.get(place) ?? make(app, file, place, side, fit).finally(() => running.delete(place))
  running.set(place, work)
  return work
}

async function make(app: App, file: FileRow, place: string, side: number, fit: Fit): Promise<string | undefined> {
  if (await stat(place).catch(() => undefined)) return place
  await mkdir(dirname(place), { recursive: true })
  try {
    // Costs much memory, so it comes with the first picture.
    const { default: sharp } = await import('sharp')
    const picture = sharp(placeOf(app, file.key))
    if (mustBeUnpacked(await picture.metadata())) return undefined
    await picture
      .rotate()
      .resize({ width: side, height: side, fit, position: 'top', withoutEnlargement: true })
      .webp({ quality: 80 })
      .toFile(`${place}.new`)
    await rename(`${place}.new`, place)
    return place
  } catch (error) {
    app.log.info({ err: error, key: file.key }, 'no thumbnail: the original answers')
    return undefined
  }
}
