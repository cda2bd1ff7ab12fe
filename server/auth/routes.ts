import { z } from 'zod'
import { checkPasswordRule, phoneLength } from '#common/accounts.ts'
import { findBannedNameWord } from '#server/common-info/banned-words.ts'
import { refuse } from '#server/core/refusal.ts'
import type { Routes } from '#server/core/routes.ts'
import { endSessions } from '#server/core/sessions.ts'
import { createUser, findUser, findUserByPhone } from '#server/people/users.ts'
import { askCancellation, withdrawCancellation } from './cancellation.ts'
import { hashSecret } from './secrets.ts'
import { checkPassword, forgetWrongPasswords, signIn } from './sign-in.ts'
import { checkSmsCode, sendSmsCode } from './sms-codes.ts'

const wrongSignIn = '账号或密码不正确'

const Phone = z.string().regex(new RegExp(`^\\d{${phoneLength}}$`), '手机号格式不正确')
const VerifyCode = z.string().trim().min(1, '请填写验证码').max(6, '验证码不正确')
const Password = z.string().min(1, '请填写密码').max(200, '密码太长了')
const NewPassword = Password.superRefine((password, context) => {
  const message = checkPasswordRule(password)
  if (message) context.addIssue({ code: 'custom', message })
})
const DeviceId = z.string().min(1).max(100)

const SendCode = z.object({ phone: Phone, type: z.enum(['login', 'register', 'resetPassword', 'appeal']) })
const PasswordSignIn = z.object({ account: z.string().trim().min(1, '请填写账号').max(50), password: Password, deviceId: DeviceId })
const CodeSignIn = z.object({ phone: Phone, verifyCode: VerifyCode, deviceId: DeviceId })
const Registration = z.object({
  phone: Phone,
  verifyCode: VerifyCode,
  password: NewPassword,
  nickname: z
    .string()
    .trim()
    .min(1, '请填写昵称')
    .max(20, '昵称太长了')
    .refine(name => !findBannedNameWord(name), '昵称包含敏感词，请修改'),
})
const PasswordReset = z.object({ phone: Phone, verifyCode: VerifyCode, newPassword: NewPassword })
const PasswordChange = z.object({ oldPassword: Password, newPassword: NewPassword })

export function authRoutes(route: Routes): void {
  route.open.post('/api/auth/sms/send', { body: SendCode }, async ({ app, body, address }) => {
    await sendSmsCode(app, body.phone, body.type, address)
  })

  route.open.post('/api/auth/login/password', { body: PasswordSignIn }, async ({ app, body, db }) => {
    const user = (await findUserByPhone(db.read, body.account)) ?? (await findUser(db.read, body.account)) ?? refuse(wrongSignIn)
    await checkPassword(app, user, body.password, wrongSignIn)
    return db.write(tx => signIn(tx, user.id, body.deviceId))
  })

  route.open.post('/api/auth/login/sms', { body: CodeSignIn }, async ({ app, body, db }) => {
    const code = await checkSmsCode(app, body.phone, 'login', body.verifyCode)
    return db.write(async tx => {
      await code.useUp(tx)
      const user = await findUserByPhone(tx, body.phone)
      return signIn(tx, user?.id ?? refuse('该手机号还没有注册'), body.deviceId)
    })
  })

  route.open.post('/api/auth/register', { body: Registration }, async ({ app, body, db }) => {
    const { phone, nickname } = body
    const code = await checkSmsCode(app, phone, 'register', body.verifyCode)
    const passwordHash = await hashSecret(body.password)
    return db.write(async tx => {
      await code.useUp(tx)
      if (await findUserByPhone(tx, phone)) refuse('该手机号已注册，请直接登录')
      const user = await createUser(tx, { phone, passwordHash, name: nickname })
      const { userId, token, imToken, expireIn } = await signIn(tx, user.id, `registration of ${user.id}`)
      return { userId, phone, nickname, token, imToken, expireIn }
    })
  })

  route.open.post('/api/auth/password/reset', { body: PasswordReset }, async ({ app, body, db, session }) => {
    const code = await checkSmsCode(app, body.phone, 'resetPassword', body.verifyCode)
    const passwordHash = await hashSecret(body.newPassword)
    await db.write(async tx => {
      await code.useUp(tx)
      const user = (await findUserByPhone(tx, body.phone)) ?? refuse('该手机号还没有注册')
      await tx.updateTable('users').set({ passwordHash }).where('id', '=', user.id).execute()
      await endSessions(tx, user.id, other => other.id !== session?.id, 'sessionEnded')
      // Whoever forgot the password has often tried too many before.
      tx.afterCommit(() => forgetWrongPasswords(app, user.id))
    })
  })

  route.post('/api/auth/password/change', { body: PasswordChange }, async ({ app, body, db, account, session }) => {
    const user = (await findUser(db.read, account)) ?? refuse('账号已注销')
    await checkPassword(app, user, body.oldPassword, '原密码不正确')
    const passwordHash = await hashSecret(body.newPassword)
    await db.write(async tx => {
      await tx.updateTable('users').set({ passwordHash }).where('id', '=', account).execute()
      await endSessions(tx, account, other => other.id !== session.id, 'sessionEnded')
    })
  })

  route.post('/api/user/cancel', { body: z.object({ reason: z.string().trim().max(500).default('') }) }, ({ db, account }) =>
    db.write(tx => askCancellation(tx, account)),
  )
  route.post('/api/user/cancel/withdraw', {}, ({ db, account }) => db.write(tx => withdrawCancellation(tx, account)))
}
