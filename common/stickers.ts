/** Of the packs that the service offers to everybody. */
export interface StickerPackHeader {
  id: string
  /** In the language of whoever asks. */
  name: string
  iconUrl: string
}

export interface StickerPicture {
  id: string
  imageUrl: string
  /** Without a dot. */
  fileExt: string
  /** In bytes. */
  size: number
  width: number
  height: number
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/stickers/packs'(): StickerPackHeader[]
    'GET /api/stickers/packs/:packId'(): { stickers: StickerPicture[] }
  }
}
