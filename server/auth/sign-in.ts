import type { SignInAnswer } from '#common/accounts.ts'
import { refusals } from '#common/refusals.ts'
import type { Text } from '#common/text.ts'
import type { App } from '#server/core/app.ts'
import type { Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { endSessions, openSession } from '#server/core/sessions.ts'
import { AccountStatus, findUser, isVip, type UserRow } from '#server/people/users.ts'
import { matchesSecret } from './secrets.ts'

const closed: Partial<Record<AccountStatus, Text>> = {
  [AccountStatus.frozen]: ['账号已被冻结，如有疑问请联系客服', 'This account is frozen. Our support can tell you more.'],
  [AccountStatus.banned]: ['账号已被封禁，如有疑问请联系客服', 'This account is banned. Our support can tell you more.'],
  [AccountStatus.cancelled]: refusals.accountDeleted,
}
const triesOf = (accountId: string) => `password of ${accountId}`

/** Refuses a wrong password, and any after too many wrong ones. */
export async function checkPassword(app: App, user: UserRow, password: string, refusal: Text): Promise<void> {
  // Counted before it is compared, so that many tries at once are no way around the limit.
  app.limits.take(triesOf(user.id), 10, 10 * 60_000, { refusal: ['尝试次数太多，请稍后再试', 'Too many tries. Please wait ten minutes.'] })
  if (!(await matchesSecret(password, user.passwordHash))) refuse(refusal)
  forgetWrongPasswords(app, user.id)
}

export const forgetWrongPasswords = (app: App, accountId: string): void => app.limits.forget(triesOf(accountId))

/** Opens a session for the device. Another device of the same kind is signed out by it; tabs of one browser are one device. */
export async function signIn(tx: Tx, accountId: string, deviceId: string): Promise<SignInAnswer> {
  const user = (await findUser(tx, accountId)) ?? refuse(refusals.accountDeleted)
  const refusal = closed[user.status]
  if (refusal) refuse(refusal)
  const device = { accountId, deviceId, deviceKind: 'web' } as const
  await endSessions(tx, accountId, other => other.deviceKind === device.deviceKind && other.deviceId !== deviceId, 'otherDevice')
  const { token, imToken, expiresAt } = await openSession(tx, device)
  return {
    userId: user.id,
    account: user.id,
    phone: user.phone ?? '',
    nickname: user.name,
    ...(user.avatar ? { avatar: user.avatar } : {}),
    token,
    imToken,
    expireIn: Math.floor((expiresAt - tx.now) / 1000),
    hasPendingCancellation: user.cancelAskedAt !== null,
    isRealNameVerified: false,
    isVip: isVip(user, tx.now),
  }
}
