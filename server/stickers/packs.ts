import { z } from 'zod'
import type { StickerPicture } from '#common/stickers.ts'
import type { App } from '#server/core/app.ts'
import type { Reader } from '#server/core/database.ts'
import { WrittenFile, WrittenText } from '#server/core/written-file.ts'
import { findFile } from '#server/files/store.ts'
import { WrittenPictures, writtenPictureKey } from '#server/files/written-pictures.ts'

const pictures = new WrittenPictures(new URL('pictures/', import.meta.url))

const Pack = z.object({
  id: z.string().regex(/^[\w-]+$/),
  name: WrittenText,
  /** The first one is also the pack's icon. */
  stickers: z.array(pictures.Name).min(1),
})
type Pack = z.output<typeof Pack>

export const packs = new WrittenFile(new URL('packs.json', import.meta.url), z.array(Pack))

/** The address of a sticker that was offered once; nothing for any other id. */
export async function findSticker(db: Reader, stickerId: string): Promise<string | undefined> {
  const file = await findFile(db, writtenPictureKey(stickerId))
  return file && `/files/${file.key}`
}

export const picturesOf = (app: App, pack: Pack): Promise<StickerPicture[]> => pictures.offer(app, pack, pack.stickers)
