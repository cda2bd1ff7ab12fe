import type { Asset } from './ledger.ts'

/** Where the app has room for adverts: between the first posts of the circle, over the whole screen when somebody comes, and for who wants to watch one. */
export const advertSlots = ['home_banner', 'splash', 'rewarded'] as const
export type AdvertSlot = (typeof advertSlots)[number]

/** What the app can draw by itself: a little scene about something that it has, which a tap opens. */
export const advertScenes = ['mall', 'vip', 'spirit', 'lottery', 'circle'] as const
export type AdvertScene = (typeof advertScenes)[number]

export interface Advert {
  id: string
  /** In the language of whoever asks. */
  title: string
  slot: AdvertSlot
  /** In place of a picture. */
  scene?: AdvertScene
  imageUrl: string
  /** A web page; "" when it leads nowhere. */
  linkUrl: string
  sortNo: number
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** None for members who want no adverts, but those that somebody asks for. */
    'GET /api/ads'(query: { slot: AdvertSlot }): Advert[]
    /** Before an advert that brings something. Refused when the day's are watched. */
    'POST /api/welfare/watch-ad/session'(input: { rewardLine: Asset }): { playToken: string; minWatchSeconds: number }
    /** It was watched: what that has brought. */
    'POST /api/welfare/watch-ad/complete'(input: { playToken: string }): { amount: number }
    'POST /api/welfare/watch-ad/cancel'(input: { playToken: string }): void
  }
}
