const highestLevel = 100

/** The experience at which a level begins. */
export const levelStart = (level: number): number => 50 * level * (level - 1)

/** The highest level that has begun. */
export const levelAt = (experience: number): number => Math.min(highestLevel, Math.floor((1 + Math.sqrt(1 + experience / 12.5)) / 2))

/** How much faster experience comes to a VIP, and to whoever has bought a number. */
export const boosts = { vip: 1.3, prettyNumber: 1.2 } as const

export const speedOf = ({ vip, prettyNumber }: { vip: boolean; prettyNumber: string | null }): number =>
  (vip ? boosts.vip : 1) * (prettyNumber ? boosts.prettyNumber : 1)
