import { chinaDayStart } from '#common/china-time.ts'
import { daysLeft, declineOf, mayAdopt, statusOf } from '#common/spirit/days.ts'
import { levelAt, stageAt } from '#common/spirit/growth.ts'
import type { ChatSpirit, SpiritConfig, SpiritPair } from '#common/spirit/records.ts'
import type { ActionCounts, Pair } from './pairs.ts'

const nothingDone = { TOUCH: 0, PLAY: 0, RENAME: 0 } as const

/** How often the account has touched, played with or renamed the spirit (its pet) today. */
export function actionsToday({ care }: Pick<Pair, 'care'>, accountId: string, now: number): ActionCounts {
  const { [accountId]: known }: Partial<Record<string, ActionCounts>> = JSON.parse(care)
  const day = chinaDayStart(now)
  return known && known.day >= day ? known : { day, ...nothingDone }
}

export function showPair(pair: Pair, accountId: string, config: SpiritConfig, now: number): SpiritPair {
  const { firstId, secondId, chatDays, spokeToday } = pair
  const peerAccount = firstId === accountId ? secondId : firstId
  const { TOUCH, PLAY } = actionsToday(pair, accountId, now)
  const isFrozen = pair.frozenSince !== null
  const spirit = pair.exp === null ? undefined : showSpirit(pair, pair.exp, config, now)
  return {
    peerAccount,
    isFrozen,
    mayAdopt: mayAdopt(pair, config, now),
    comesBack: config.readoptAfterGone && !isFrozen && spirit?.status === 'GONE',
    timeUnit: config.timeUnit,
    chatDays,
    unlockDays: config.unlockDays,
    todayMySpoke: spokeToday.includes(accountId),
    todayPeerSpoke: spokeToday.includes(peerAccount),
    touchRemainToday: Math.max(0, config.touchDailyLimit - TOUCH),
    playRemainToday: Math.max(0, config.playDailyLimit - PLAY),
    spirit,
  }
}

function showSpirit(pair: Pair, exp: number, config: SpiritConfig, now: number): ChatSpirit {
  const { look, name, adoptedBy, adoptedAt } = pair
  const level = levelAt(exp, config)
  const { stage, actions } = stageAt(level, config)
  const status = statusOf(pair, config, now)
  return {
    look,
    name,
    level,
    exp,
    stage,
    status,
    adoptedBy,
    adoptedAt,
    ...(status === 'DECLINING' ? { daysLeft: daysLeft(declineOf(pair, config).ends, config, now) } : {}),
    availableActions: actions,
  }
}
