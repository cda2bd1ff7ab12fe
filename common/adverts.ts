import type { Asset } from './ledger.ts'

/** Places for adverts: among the newest posts, full-screen when the app opens, and videos that people watch for a reward. */
export const advertSlots = ['home_banner', 'splash', 'rewarded'] as const
export type AdvertSlot = (typeof advertSlots)[number]

/** Animated adverts for the app's own features. They need no picture, and a tap opens the feature. */
export const advertScenes = ['mall', 'vip', 'spirit', 'lottery', 'circle'] as const
export type AdvertScene = (typeof advertScenes)[number]

export interface Advert {
  id: string
  /** In the language of the request. */
  title: string
  slot: AdvertSlot
  /** Drawn by the app, in place of a picture. */
  scene?: AdvertScene
  imageUrl: string
  /** Web page that a tap opens, or "". */
  linkUrl: string
  sortNo: number
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** VIPs (paying members) get no adverts, except for banners if they allow them. */
    'GET /api/ads'(query: { slot: AdvertSlot }): Advert[]
    /**
     * Called before a rewarded advert starts. Refused once the daily number of rewards is reached. `minWatchSeconds`: 0 for VIPs,
     * who get the reward without an advert.
     */
    'POST /api/welfare/watch-ad/session'(input: { rewardLine: Asset }): { playToken: string; minWatchSeconds: number }
    /** Called when the advert has ended. Returns the amount earned. */
    'POST /api/welfare/watch-ad/complete'(input: { playToken: string }): { amount: number }
    'POST /api/welfare/watch-ad/cancel'(input: { playToken: string }): void
  }
}
