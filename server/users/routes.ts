import { z } from 'zod'
import type { AccountInfo, UserProfile } from '#common/accounts.ts'
import { chinaTime } from '#common/china-time.ts'
import { readJsonRecord, readList, readText } from '#common/lenient.ts'
import { refusals } from '#common/refusals.ts'
import { tagLimits, type UserTags } from '#common/tags.ts'
import { refuse } from '#server/core/refusal.ts'
import type { Routes } from '#server/core/routes.ts'
import { balanceOf } from '#server/ledger/ledger.ts'
import { hasVip, isVip } from '#server/people/standing.ts'
import { findUser, showUser, type UserRow, type Viewer } from '#server/people/users.ts'
import { changePrivacy, Privacy, privacyOf } from './privacy.ts'
import { changeExtension, changeProfile, profileFields, Tags } from './profile.ts'

const Change = z
  .object({
    avatar: profileFields.avatar,
    nickname: profileFields.name,
    signature: profileFields.sign,
    gender: profileFields.gender,
    email: profileFields.email,
    birthday: profileFields.birthday,
  })
  .partial()
const TagOwner = z.object({ account: z.string().optional(), userId: z.string().optional() })

export function userRoutes(route: Routes): void {
  route.on('GET /api/user/account', undefined, async (db, { account, app }) => {
    const user = (await findUser(db, account)) ?? refuse(refusals.noAccount)
    return showAccount(user, await balanceOf(db, account, 'COIN'), app.clock.now())
  })

  route.on('GET /api/users/:accountId', undefined, async (db, { ids, account, app }) => {
    const user = (await findUser(db, ids.accountId)) ?? refuse(refusals.noAccount)
    return showProfile(user, { as: user.id === account ? 'self' : 'stranger', now: app.clock.now() })
  })

  route.on('PUT /api/user/profile', Change, (tx, { account, input: { nickname, signature, ...same } }) =>
    changeProfile(tx, account, {
      ...same,
      ...(nickname === undefined ? {} : { name: nickname }),
      ...(signature === undefined ? {} : { sign: signature }),
    }),
  )

  route.on('GET /api/user/privacy-settings', undefined, async (db, { account, app }) => {
    const vip = await hasVip(db, account, app.clock.now())
    return { ...(await privacyOf(db, account)), vipActive: vip, vipPrivilegesEditable: vip }
  })
  route.on('PUT /api/user/privacy-settings', Privacy, (tx, { account, input }) => changePrivacy(tx, account, input))

  route.on('GET /api/user/tags', TagOwner, async (db, { app, account, input }) => {
    const asked = input.account ?? input.userId ?? account
    const user = await findUser(db, asked)
    app.limits.takeMisses(account, [asked], user ? 1 : 0)
    return showTags(asked, user ? tagsOf(user) : [])
  })
  route.on('PUT /api/user/tags', z.object({ tags: Tags }), async (tx, { account, input }) => {
    const tags = [...new Set(input.tags)]
    await changeExtension(tx, account, { tags })
    return showTags(account, tags)
  })
}

const tagsOf = (user: UserRow) => readList(readJsonRecord(user.extension).tags, tag => readText(tag))

const showTags = (account: string, tags: string[]): UserTags => ({ userId: account, account, tags, maxTags: tagLimits.most })

function showAccount(user: UserRow, coinBalance: number, now: number): AccountInfo {
  const { realName, vipUntil } = user
  return {
    userId: user.id,
    accountId: user.id,
    phone: user.phone ?? '',
    createTime: chinaTime(user.createdAt),
    isRealNameVerified: realName !== '',
    isVip: isVip(user, now),
    coinBalance,
    ...(realName ? { realName } : {}),
    ...(vipUntil && isVip(user, now) ? { vipExpireTime: chinaTime(vipUntil) } : {}),
  }
}

function showProfile(user: UserRow, look: Viewer): UserProfile {
  const { name, avatar, sign, gender, birthday, email, mobile } = showUser(user, look)
  return {
    id: user.id,
    account: user.id,
    nickname: name,
    signature: sign,
    registerTime: chinaTime(user.createdAt),
    status: user.status,
    userLevel: user.level,
    gender,
    realNameVerified: user.realName ? 1 : 0,
    tags: tagsOf(user),
    ...(avatar ? { avatarUrl: avatar } : {}),
    ...(birthday ? { birthday } : {}),
    ...(look.as === 'self' ? { email, phone: mobile, referrerUserId: '' } : {}),
  }
}
