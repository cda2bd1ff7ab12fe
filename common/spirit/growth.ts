export const spiritStages = ['EGG', 'YOUNG', 'ADULT'] as const
export type SpiritStage = (typeof spiritStages)[number]

export const spiritActions = ['TOUCH', 'PLAY'] as const
export type SpiritAction = (typeof spiritActions)[number]

/** How spirits grow up. */
export interface SpiritGrowth {
  /** The experience at which each level begins, from level 1 on. */
  levelExpRules: readonly number[]
  /** In the order of life: from which level on, and what one can do with it then. */
  stageRules: readonly { stage: SpiritStage; minLevel: number; actions: readonly SpiritAction[] }[]
}

export function levelAt(exp: number, { levelExpRules }: SpiritGrowth): number {
  return Math.max(1, levelExpRules.filter(start => start <= exp).length)
}

export function stageAt(level: number, { stageRules }: SpiritGrowth): SpiritGrowth['stageRules'][number] {
  return stageRules.findLast(({ minLevel }) => minLevel <= level) ?? { stage: 'EGG', minLevel: 1, actions: ['TOUCH'] }
}

/** How far it is in its level. On the highest one there is nothing left to reach, and all of its experience counts. */
export function progressAt(exp: number, growth: SpiritGrowth): { level: number; into: number; span: number } {
  const level = levelAt(exp, growth)
  const { [level - 1]: start = 0, [level]: next } = growth.levelExpRules
  return next === undefined ? { level, into: exp, span: exp } : { level, into: exp - start, span: next - start }
}

/** `undefined`: at no level. */
export const unlockLevelOf = (action: SpiritAction, { stageRules }: SpiritGrowth): number | undefined =>
  stageRules.find(({ actions }) => actions.includes(action))?.minLevel
