/** A sticker pack that the service offers to everybody. */
export interface StickerPackHeader {
  id: string
  /** In the language of the request. */
  name: string
  iconUrl: string
}

export interface StickerPicture {
  id: string
  imageUrl: string
  /** Without the dot. */
  fileExt: string
  /** Bytes. */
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
