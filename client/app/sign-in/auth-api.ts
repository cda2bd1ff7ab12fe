import { readRecord, readText } from '#common/lenient.ts'
import { ReplyCode } from '#common/reply.ts'
import { type BackendResult, backendPost, setSessionToken } from '#net/backend.ts'
import { collectDeviceReport } from './device-report.ts'

/** What the app needs of a sign-in. */
export interface LoginResult {
  accountId: string
  token: string
  imToken: string
  hasPendingCancellation: boolean
}

function readLoginResult(data: unknown): LoginResult {
  const { account, userId, token, imToken, hasPendingCancellation } = readRecord(data)
  return {
    accountId: readText(account) || readText(userId),
    token: readText(token),
    imToken: readText(imToken),
    hasPendingCancellation: hasPendingCancellation === true,
  }
}

/** Every later request carries the new session. */
async function login(path: string, credentials: object): Promise<BackendResult<LoginResult>> {
  const body = { ...credentials, ...(await collectDeviceReport()) }
  const result = await backendPost(path, { body, parse: readLoginResult })
  if (result.code === ReplyCode.ok && result.data?.token) setSessionToken(result.data.token)
  return result
}

export const authApi = {
  loginByPassword: (account: string, password: string) => login('/api/auth/login/password', { account, password }),
  loginBySms: (phone: string, verifyCode: string) => login('/api/auth/login/sms', { phone, verifyCode }),
  registerAccount: (request: { phone: string; verifyCode: string; password: string; nickname: string }) =>
    backendPost('/api/auth/register', { body: request }),
  requestPasswordReset: (newPassword: string, phone: string, verifyCode: string) =>
    backendPost('/api/auth/password/reset', { body: { phone, verifyCode, newPassword } }),
  withdrawAccountCancellation: () => backendPost('/api/user/cancel/withdraw'),
}
