/** Where the app has room for an advert: between the first posts of the circle. */
export const advertSlots = ['home_banner'] as const
export type AdvertSlot = (typeof advertSlots)[number]

export interface Advert {
  id: string
  /** In the language of whoever asks. */
  title: string
  slot: AdvertSlot
  imageUrl: string
  /** A web page; "" when it leads nowhere. */
  linkUrl: string
  sortNo: number
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** The first one is shown. None for members who want no adverts. */
    'GET /api/ads'(query: { slot: AdvertSlot }): Advert[]
  }
}
