/**
 * A source of adverts, which it shows on the whole screen. `houseAdverts` shows the operator's own; an external advertising
 * network can replace it. Who sees adverts, when, and for which reward is decided elsewhere.
 */
export interface AdvertNetwork {
  /** Loads the next splash advert in advance. */
  prepareSplash(): Promise<void>
  /** A splash advert is loaded and can be shown at once. */
  readonly hasSplash: boolean
  showSplash(): Promise<void>
  /** Undefined if there is no advert to play. */
  loadRewarded(): Promise<RewardedAdvert | undefined>
}

/** Plays adverts for this number of seconds. Resolves to false if the person closes them earlier, otherwise to true. */
type RewardedAdvert = (seconds: number) => Promise<boolean>
