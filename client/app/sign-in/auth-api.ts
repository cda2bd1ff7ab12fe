import type { SignInAnswer } from '#common/accounts.ts'
import type { CallInput } from '#common/backend.ts'
import { ReplyCode } from '#common/reply.ts'
import { ask, type BackendResult, setSessionToken } from '#net/backend.ts'
import { collectDeviceReport } from './device-report.ts'

/** Every later request carries the new session. */
async function enter(answer: Promise<BackendResult<SignInAnswer>>): Promise<BackendResult<SignInAnswer>> {
  const result = await answer
  if (result.code === ReplyCode.ok && result.data?.token) setSessionToken(result.data.token)
  return result
}

export const authApi = {
  loginByPassword: async (account: string, password: string) =>
    enter(ask('POST /api/auth/login/password', { account, password, ...(await collectDeviceReport()) })),
  loginBySms: async (phone: string, verifyCode: string) =>
    enter(ask('POST /api/auth/login/sms', { phone, verifyCode, ...(await collectDeviceReport()) })),
  registerAccount: (request: CallInput<'POST /api/auth/register'>) => ask('POST /api/auth/register', request),
  checkResetCode: (phone: string, verifyCode: string) => ask('POST /api/auth/password/check-code', { phone, verifyCode }),
  requestPasswordReset: (newPassword: string, phone: string, verifyCode: string) =>
    ask('POST /api/auth/password/reset', { phone, verifyCode, newPassword }),
  withdrawAccountCancellation: () => ask('POST /api/user/cancel/withdraw'),
}
