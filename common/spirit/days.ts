import { chinaOffset } from '../china-time.ts'
import { day, hour } from '../durations.ts'
import type { Text } from '../text.ts'

/**
 * Rules for virtual pets, which two friends raise by writing to each other. All values are days. With the time unit "HOUR" they are
 * hours, which lets an operator try everything in an afternoon.
 */
export interface SpiritRules {
  timeUnit: 'DAY' | 'HOUR'
  /** Days on which both friends have written, before they may adopt a pet. */
  unlockDays: number
  /** The chat of the two friends gets a progress notice after this many days. */
  progressNoticeDays: readonly number[]
  /** Whole days without messages from one or both friends, after which their pet begins to weaken. */
  idleThresholdDays: number
  /** Days until a weakening pet leaves. */
  declineDurationDays: number
  /** The chat of the two friends gets a reminder when this many days are left until their pet leaves. */
  decayNoticeRemainDays: readonly number[]
  /** True: a pet that has left returns when both friends write again. False: the friends may adopt another one. */
  readoptAfterGone: boolean
}

export type SpiritStatus = 'ACTIVE' | 'DECLINING' | 'FROZEN' | 'GONE'

/** The stored data of two friends and their virtual pet. The pet's status is computed from this. */
export interface Bond {
  /** Number of days on which both friends have written. */
  chatDays: number
  /** Start of the last day on which both friends have written, or 0. */
  lastTogether: number
  /** Start of the day from which the friends' silence is counted. */
  waitsSince: number
  /** Set while the two people cannot raise a pet, such as after they end their friendship. The pet does not change meanwhile. */
  frozenSince: number | null
  /** Experience points of the pet. `null`: there is no pet. */
  exp: number | null
}

const lengthOf = { HOUR: hour, DAY: day } as const

type Unit = Pick<SpiritRules, 'timeUnit'>

export const dayLength = ({ timeUnit }: Unit): number => lengthOf[timeUnit]

/** Returns the start of the day in China (or of the hour, see `timeUnit`). */
export const dayStart = (at: number, unit: Unit): number => at - ((at + chinaOffset) % dayLength(unit))

/** Returns when the pet weakens and when it leaves, if the friends do not write. */
export function declineOf({ waitsSince }: Pick<Bond, 'waitsSince'>, rules: SpiritRules): { begins: number; ends: number } {
  const begins = waitsSince + (1 + rules.idleThresholdDays) * dayLength(rules)
  return { begins, ends: begins + rules.declineDurationDays * dayLength(rules) }
}

export function statusOf(bond: Bond, rules: SpiritRules, now: number): SpiritStatus {
  const { begins, ends } = declineOf(bond, rules)
  const at = bond.frozenSince ?? now
  if (at >= ends) return 'GONE'
  if (bond.frozenSince !== null) return 'FROZEN'
  return at >= begins ? 'DECLINING' : 'ACTIVE'
}

/** Days until the pet leaves, rounded up. */
export const daysLeft = (ends: number, rules: SpiritRules, now: number): number => Math.max(0, Math.ceil((ends - now) / dayLength(rules)))

export function mayAdopt(bond: Bond, rules: SpiritRules, now: number): boolean {
  const hasRoom = bond.exp === null || (!rules.readoptAfterGone && statusOf(bond, rules, now) === 'GONE')
  return hasRoom && bond.frozenSince === null && bond.chatDays >= rules.unlockDays
}

/**
 * Counts a day on which both friends have written. If their pet had left, it returns without experience, or they may adopt
 * another one (see `readoptAfterGone`).
 */
export function countSharedDay(bond: Bond, day: number, rules: SpiritRules): Bond {
  const met = { ...bond, chatDays: bond.chatDays + 1, lastTogether: day }
  if (bond.exp === null) return met
  if (statusOf(bond, rules, day) !== 'GONE') return { ...met, waitsSince: day }
  return rules.readoptAfterGone ? { ...met, waitsSince: day, exp: 0 } : { ...met, exp: null }
}

/** Called when two friends can raise their pet again. The frozen time does not count as silence. */
export function unfreezeBond(bond: Bond, rules: SpiritRules, now: number): Bond {
  const { waitsSince, frozenSince } = bond
  if (frozenSince === null) return bond
  return { ...bond, frozenSince: null, waitsSince: waitsSince + dayStart(now, rules) - dayStart(frozenSince, rules) }
}

/** A notice in the chat of the two friends. */
export interface SpiritNotice {
  about: 'progress' | 'unlocked' | 'declining' | 'leaving' | 'gone'
  days: number
  /** Days until the friends may adopt a pet. */
  left?: number
}

/** Called after `countSharedDay`. Returns the notice about adopting a pet that is due on this day, if any. */
export function progressNoticeOf({ chatDays, exp }: Bond, { unlockDays, progressNoticeDays }: SpiritRules): SpiritNotice | undefined {
  if (exp !== null) return undefined
  if (chatDays === unlockDays) return { about: 'unlocked', days: chatDays }
  return progressNoticeDays.includes(chatDays) && chatDays < unlockDays
    ? { about: 'progress', days: chatDays, left: unlockDays - chatDays }
    : undefined
}

/** Notices appear at ten in the morning, not at midnight. */
const readAt = 10 * hour

/** Returns the times of all notices about silence: when the pet weakens, shortly before it leaves, and when it leaves. */
function silenceNoticeTimes(bond: Bond, rules: SpiritRules): number[] {
  if (bond.exp === null || bond.frozenSince !== null) return []
  const { begins, ends } = declineOf(bond, rules)
  const reminders = rules.decayNoticeRemainDays.map(days => ends - days * dayLength(rules)).filter(at => at > begins && at < ends)
  return [begins, ...reminders, ends].map(at => at + (rules.timeUnit === 'DAY' ? readAt : 0)).sort((a, b) => a - b)
}

/** Returns the time of the next notice about silence, or `null`. */
export const nextSilenceNoticeAt = (bond: Bond, rules: SpiritRules, now: number): number | null =>
  silenceNoticeTimes(bond, rules).find(at => at > now) ?? null

/** Returns the latest notice about silence. Earlier ones are skipped if no server was running. */
export function silenceNoticeOf(bond: Bond, rules: SpiritRules, now: number): SpiritNotice | undefined {
  const { begins, ends } = declineOf(bond, rules)
  const [first = Infinity, ...others] = silenceNoticeTimes(bond, rules)
  if (now < first) return undefined
  if (now >= ends) return { about: 'gone', days: 0 }
  const quiet = (dayStart(now, rules) - begins) / dayLength(rules) + rules.idleThresholdDays
  return others.some(at => at <= now) ? { about: 'leaving', days: daysLeft(ends, rules, now) } : { about: 'declining', days: quiet }
}

/** Formats a duration, such as "3 天". */
export const daysText = (days: number, { timeUnit }: Unit): Text =>
  timeUnit === 'HOUR' ? [`${days} 小时`, `${days} hour${days === 1 ? '' : 's'}`] : [`${days} 天`, `${days} day${days === 1 ? '' : 's'}`]

export function spiritNoticeText({ about, days, left = 0 }: SpiritNotice, unit: Unit): Text {
  const [chinese, english] = daysText(days, unit)
  switch (about) {
    case 'progress':
      return [
        `双方聊天已达到 ${chinese}，再聊 ${daysText(left, unit)[0]}即可领养宠物`,
        `You have chatted on ${english}. After ${left} more you can adopt a spirit.`,
      ]
    case 'unlocked':
      return [`双方累计聊天已达 ${chinese}，可以领养宠物啦`, `You have chatted on ${english}: now you can adopt a spirit`]
    case 'declining':
      return [`你们已经 ${chinese}没有互聊，宠物开始衰退了`, `You have not chatted for ${english}. Your spirit is getting weak.`]
    case 'leaving':
      return [`再有 ${chinese}不互聊，宠物就会消失`, `After ${english} more without a chat, your spirit will leave`]
    case 'gone':
      return ['因长期未互聊，宠物已消失', 'You have not chatted for a long time, and your spirit has left']
  }
}
