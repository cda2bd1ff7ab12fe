import { shownChinaTime } from '#common/china-time.ts'
import type { UserExtension } from '#common/im/records.ts'
import { refusals } from '#common/refusals.ts'
import { readText, type Text } from '#common/text.ts'
import type { Reader } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'

export const AccountStatus = { normal: 0, frozen: 1, banned: 2, cancelled: 3 } as const
export type AccountStatus = (typeof AccountStatus)[keyof typeof AccountStatus]

/** What an account is and may. Only `change-standing.ts` changes it: whoever sees the account hears of it then. */
export interface Standing {
  status: AccountStatus
  /** When a frozen or banned account opens again; of no account else. */
  bannedUntil: number
  /** For `readText`. */
  banReason: string
  /** Until then the account publishes no posts and no comments; 0 when it may. */
  silentUntil: number
  vipUntil: number | null
  /** Milliseconds of membership that the account ever got, with those that are left. */
  vipGiven: number
  /** 1 to 100. */
  level: number
  /** The name that was checked; "" before that. */
  realName: string
  /** Bought, and known by it in place of the account number. */
  prettyNumber: string | null
  prettyTier: number
}

export const isVip = ({ vipUntil }: Pick<Standing, 'vipUntil'>, now: number): boolean => (vipUntil ?? 0) > now

export const vipLeft = ({ vipUntil }: Pick<Standing, 'vipUntil'>, now: number): number => Math.max(0, (vipUntil ?? 0) - now)

export async function hasVip(db: Reader, accountId: string, now: number): Promise<boolean> {
  const user = await db.selectFrom('users').select('vipUntil').where('id', '=', accountId).executeTakeFirst()
  return user !== undefined && isVip(user, now)
}

/** For what only people with a checked name may do; the app asks for it before. */
export async function requireRealName(db: Reader, accountId: string): Promise<void> {
  const user = await db.selectFrom('users').select('realName').where('id', '=', accountId).executeTakeFirst()
  if (!user?.realName) refuse(['请先完成实名认证', 'Please verify your real name first'])
}

export const columnsOfMarks = ['vipUntil', 'level', 'realName', 'prettyNumber', 'prettyTier'] as const satisfies (keyof Standing)[]

/** What everybody sees beside the name. */
export function marksOf(standing: Pick<Standing, (typeof columnsOfMarks)[number]>, now: number): UserExtension {
  const { level, realName, prettyNumber, prettyTier: tier } = standing
  return {
    vip: isVip(standing, now) ? 1 : 0,
    userLevel: level,
    realNameVerified: realName ? 1 : 0,
    ...(prettyNumber ? { pretty: { hasPretty: true, prettyNumber, prettyIconLit: true, tier } } : {}),
  }
}

/** Why nobody signs in to the account. */
export function whyClosed({ status, bannedUntil, banReason }: Pick<Standing, 'status' | 'bannedUntil' | 'banReason'>): Text | undefined {
  if (status === AccountStatus.normal) return undefined
  if (status === AccountStatus.cancelled) return refusals.accountDeleted
  const [chinese, english] = status === AccountStatus.frozen ? ['冻结', 'frozen'] : ['封禁', 'banned']
  const until = shownChinaTime(bannedUntil)
  const [why, whyInEnglish] = readText(banReason)
  return [`账号已被${chinese}至 ${until}，原因：${why}`, `This account is ${english} until ${until}. The reason: ${whyInEnglish}`]
}
