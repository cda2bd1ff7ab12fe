import { chinaOffset } from '../china-time.ts'
import { day, hour } from '../durations.ts'
import type { Text } from '../text.ts'

/** How long things take, in days; with the time unit "HOUR" all of them are hours, for trying out in an afternoon what takes weeks. */
export interface SpiritRules {
  timeUnit: 'DAY' | 'HOUR'
  /** On so many days both have written: then they may adopt a spirit. */
  unlockDays: number
  /** They hear how far they are after so many. */
  progressNoticeDays: readonly number[]
  /** It feels alone after so many whole days without words of both. */
  idleThresholdDays: number
  /** So much later it leaves. */
  declineDurationDays: number
  /** They are reminded when so many are left. */
  decayNoticeRemainDays: readonly number[]
  /** One that has left comes back when both write again; otherwise they may adopt another. */
  readoptAfterGone: boolean
}

export type SpiritStatus = 'ACTIVE' | 'DECLINING' | 'FROZEN' | 'GONE'

/** All that is remembered of two friends. How their spirit is follows from it and from the time. */
export interface Bond {
  /** On so many days both have written. */
  chatDays: number
  /** When the last of them began; 0: there was none. */
  lastTogether: number
  /** When the day began after which the spirit waits for words. */
  waitsSince: number
  /** The two are no friends any more, and time stands still for it. */
  frozenSince: number | null
  /** Of the spirit; `null` while there is none. */
  exp: number | null
}

const lengthOf = { HOUR: hour, DAY: day } as const

type Unit = Pick<SpiritRules, 'timeUnit'>

export const dayLength = ({ timeUnit }: Unit): number => lengthOf[timeUnit]

/** When the day of this moment began, in China. */
export const dayStart = (at: number, unit: Unit): number => at - ((at + chinaOffset) % dayLength(unit))

/** The decline of a spirit that hears nothing. */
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

/** Whole days, or begun ones, until it leaves. */
export const daysLeft = (ends: number, rules: SpiritRules, now: number): number => Math.max(0, Math.ceil((ends - now) / dayLength(rules)))

export function mayAdopt(bond: Bond, rules: SpiritRules, now: number): boolean {
  const hasRoom = bond.exp === null || (!rules.readoptAfterGone && statusOf(bond, rules, now) === 'GONE')
  return hasRoom && bond.frozenSince === null && bond.chatDays >= rules.unlockDays
}

/** Both have written on this day. One that had left is back, and begins anew. */
export function meet(bond: Bond, day: number, rules: SpiritRules): Bond {
  const met = { ...bond, chatDays: bond.chatDays + 1, lastTogether: day }
  if (bond.exp === null) return met
  if (statusOf(bond, rules, day) !== 'GONE') return { ...met, waitsSince: day }
  return rules.readoptAfterGone ? { ...met, waitsSince: day, exp: 0 } : { ...met, exp: null }
}

/** The two are friends again: the time between was no silence. */
export function thaw(bond: Bond, rules: SpiritRules, now: number): Bond {
  const { waitsSince, frozenSince } = bond
  if (frozenSince === null) return bond
  return { ...bond, frozenSince: null, waitsSince: waitsSince + dayStart(now, rules) - dayStart(frozenSince, rules) }
}

/** What both read in their chat. */
export interface SpiritLine {
  about: 'progress' | 'unlocked' | 'declining' | 'leaving' | 'gone'
  days: number
  /** Until they may adopt one. */
  left?: number
}

/** For the day that has just been counted. */
export function lineOfMeeting({ chatDays, exp }: Bond, { unlockDays, progressNoticeDays }: SpiritRules): SpiritLine | undefined {
  if (exp !== null) return undefined
  if (chatDays === unlockDays) return { about: 'unlocked', days: chatDays }
  return progressNoticeDays.includes(chatDays) && chatDays < unlockDays
    ? { about: 'progress', days: chatDays, left: unlockDays - chatDays }
    : undefined
}

/** At ten in the morning: no chat stirs at midnight for a spirit. */
const readAt = 10 * hour

/** When the silence is spoken of: as it begins to hurt, shortly before the end, and at the end. */
function momentsOf(bond: Bond, rules: SpiritRules): number[] {
  if (bond.exp === null || bond.frozenSince !== null) return []
  const { begins, ends } = declineOf(bond, rules)
  const reminders = rules.decayNoticeRemainDays.map(days => ends - days * dayLength(rules)).filter(at => at > begins && at < ends)
  return [begins, ...reminders, ends].map(at => at + (rules.timeUnit === 'DAY' ? readAt : 0)).sort((a, b) => a - b)
}

/** The next moment at which there is something to say; `null` while the two talk with each other no further than that. */
export const nextMoment = (bond: Bond, rules: SpiritRules, now: number): number | null => momentsOf(bond, rules).find(at => at > now) ?? null

/** What is to be said of the silence now, however many moments have passed since somebody looked. */
export function lineOfSilence(bond: Bond, rules: SpiritRules, now: number): SpiritLine | undefined {
  const { begins, ends } = declineOf(bond, rules)
  const [first = Infinity, ...others] = momentsOf(bond, rules)
  if (now < first) return undefined
  if (now >= ends) return { about: 'gone', days: 0 }
  const quiet = (dayStart(now, rules) - begins) / dayLength(rules) + rules.idleThresholdDays
  return others.some(at => at <= now) ? { about: 'leaving', days: daysLeft(ends, rules, now) } : { about: 'declining', days: quiet }
}

/** "3 天" */
export const daysText = (days: number, { timeUnit }: Unit): Text =>
  timeUnit === 'HOUR' ? [`${days} 小时`, `${days} hour${days === 1 ? '' : 's'}`] : [`${days} 天`, `${days} day${days === 1 ? '' : 's'}`]

export function wordsOf({ about, days, left = 0 }: SpiritLine, unit: Unit): Text {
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
