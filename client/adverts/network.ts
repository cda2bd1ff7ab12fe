/**
 * Who has adverts, and plays them over the whole screen. The house shows its own; whoever lets others advertise puts their
 * network here. Who sees adverts, and when, and what watching brings, stays as it is.
 */
export interface AdvertNetwork {
  /** Brings what the next splash needs, while nobody waits for it. */
  prepareSplash(): Promise<void>
  /** There is one that can be shown at once. */
  readonly hasSplash: boolean
  showSplash(): Promise<void>
  /** Undefined when there is none to play. */
  loadRewarded(): Promise<RewardedAdvert | undefined>
}

/** Plays for so long. True as soon as all of it was seen, false when it was closed before. */
type RewardedAdvert = (seconds: number) => Promise<boolean>
