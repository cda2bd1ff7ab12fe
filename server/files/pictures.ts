import type { Metadata, Sharp } from 'sharp'
import { mostPixels, mostPixelsAtOnce } from '#common/files.ts'
import { refuse } from '#server/core/refusal.ts'
import { hasMoreScans } from './jpeg-scans.ts'

const types = ['image/jpeg', 'image/png', 'image/apng', 'image/gif', 'image/webp', 'image/avif']
/** Whether the server can make thumbnails of this type. */
export const isPicture = (type: string): boolean => types.includes(type)

/** Progressive JPEGs usually have about ten scans. With hundreds, a small file takes seconds to decode. */
const mostScans = 64

function mostPixelsOf({ format, isProgressive }: Metadata): number {
  const isUnpacked = isProgressive || format === 'gif' || format === 'webp' || format === 'heif'
  return isUnpacked ? mostPixelsAtOnce : mostPixels
}

/** Reads the header of a picture. Refuses one that needs too much memory. Throws another error if it is damaged. */
export async function readPictureHeader(place: string): Promise<{ picture: Sharp; width: number; height: number; moves: boolean }> {
  // Loaded with the first picture, because the library takes much memory.
  const { default: sharp } = await import('sharp')
  // Frees the memory of each decoded picture at once.
  sharp.cache(false)
  // Accepts incomplete pictures. Their missing parts stay grey.
  const picture = sharp(place, { failOn: 'none', limitInputPixels: false })
  const metadata = await picture.metadata()
  const { width, height, pages = 1 } = metadata
  const most = mostPixelsOf(metadata)
  if (width * height > most) refuse([`仅支持${most / 10_000}万像素以内的图片`, `We only support pictures up to ${most / 1_000_000} megapixels`])
  if (metadata.format === 'jpeg' && metadata.isProgressive && (await hasMoreScans(place, mostScans)))
    refuse(['图片格式特殊，请另存为普通JPG图片后重试', 'This picture has an unusual format. Please save it as a normal JPG and try again.'])
  return { picture, width, height, moves: pages > 1 }
}
