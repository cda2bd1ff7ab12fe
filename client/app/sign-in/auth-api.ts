import type { CallInput } from '#common/backend.ts'
import { ask } from '#net/backend.ts'
import { collectDeviceReport } from './device-report.ts'

export const authApi = {
  loginByPassword: async (account: string, password: string) =>
    ask('POST /api/auth/login/password', { account, password, ...(await collectDeviceReport()) }),
  loginBySms: async (phone: string, verifyCode: string) => ask('POST /api/auth/login/sms', { phone, verifyCode, ...(await collectDeviceReport()) }),
  makeQrTicket: () => ask('POST /api/auth/qr/create'),
  pollQrTicket: async (key: string) => ask('POST /api/auth/qr/poll', { key, deviceId: (await collectDeviceReport()).deviceId }),
  registerAccount: (request: CallInput<'POST /api/auth/register'>) => ask('POST /api/auth/register', request),
  checkResetCode: (phone: string, verifyCode: string) => ask('POST /api/auth/password/check-code', { phone, verifyCode }),
  requestPasswordReset: (newPassword: string, phone: string, verifyCode: string) =>
    ask('POST /api/auth/password/reset', { phone, verifyCode, newPassword }),
  withdrawAccountCancellation: () => ask('POST /api/user/cancel/withdraw'),
}
