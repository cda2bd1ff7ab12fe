import { makeAutoObservable, runInAction } from 'mobx'
import { keeper } from '#client/app/session/keeper.ts'
import { phoneProblem, SmsCode } from '#client/mine/sms-code/sms-code.ts'
import type { SignInAnswer } from '#common/accounts.ts'
import { phoneLength } from '#common/accounts.ts'
import { ImCode, succeeded } from '#common/im/codes.ts'
import { ReplyCode } from '#common/reply.ts'
import { setSessionToken } from '#net/backend.ts'
import { confirm } from '#ui/dialogs.tsx'
import { showAppToast, toastGone } from '#ui/toast.tsx'
import { authApi } from './auth-api.ts'
import { t } from './sign-in-texts.ts'

export class SignInModel {
  mode: 'password' | 'code' = 'password'
  account = ''
  password = ''
  phone = ''
  readonly code = new SmsCode('login')
  agreed = false
  busy = false
  accountError: string | undefined
  passwordError: string | undefined
  phoneError: string | undefined

  constructor() {
    makeAutoObservable(this, { code: false })
  }

  get canSignIn(): boolean {
    const filled = this.mode === 'code' ? this.phone.length === phoneLength && this.code.text !== '' : this.account !== '' && this.password !== ''
    return this.agreed && !this.busy && filled
  }

  change(values: Partial<Pick<SignInModel, 'account' | 'password' | 'phone' | 'agreed'>>): void {
    Object.assign(this, values)
    if ('account' in values) this.accountError = undefined
    if ('password' in values) this.passwordError = undefined
    if ('phone' in values) this.phoneError = undefined
  }

  choose(mode: SignInModel['mode']): void {
    if (mode === this.mode) return
    this.mode = mode
    this.accountError = undefined
    this.passwordError = undefined
    this.phoneError = undefined
    this.code.error = undefined
  }

  /** For somebody who has just chosen a password: the one that stands here may be an older try. */
  expectPassword(phone: string): void {
    this.choose('password')
    this.change({ account: phone, phone, password: '' })
  }

  async sendCode(): Promise<void> {
    if (!phoneProblem(this.phone) && !this.agreed) return showAppToast(t.agreeFirst)
    await this.code.request(this.phone)
  }

  async signIn(): Promise<void> {
    if (this.busy) return
    if (!this.agreed) return showAppToast(t.agreeFirst)
    if (!this.check()) return
    this.busy = true
    try {
      const { code, message, data } = await this.ask()
      if (code !== ReplyCode.ok || !data) return showAppToast(message ?? t.failed)
      // Whoever stops on the way is not signed in.
      if (!(await this.enter(data))) setSessionToken(undefined)
    } finally {
      runInAction(() => {
        this.busy = false
      })
    }
  }

  dispose(): void {
    this.code.dispose()
  }

  private check(): boolean {
    if (this.mode === 'code') {
      this.phoneError = phoneProblem(this.phone)
      this.code.error = this.code.text ? undefined : t.noCode
      return !this.phoneError && !this.code.error
    }
    this.accountError = this.account.trim() ? undefined : t.accountHint
    this.passwordError = this.password.trim() ? undefined : t.passwordHint
    return !this.accountError && !this.passwordError
  }

  private ask() {
    return this.mode === 'code' ? authApi.loginBySms(this.phone, this.code.text) : authApi.loginByPassword(this.account.trim(), this.password.trim())
  }

  private async enter({ account: accountId, imToken, hasPendingCancellation }: SignInAnswer): Promise<boolean> {
    if (hasPendingCancellation && !(await keepAccount())) return false
    const { code, errorDetails } = await keeper.imLogin({ accountId, imToken })
    if (!succeeded(code)) {
      showAppToast(t.imFailed(code === ImCode.localFailure ? t.noAnswer : errorDetails || String(code)))
      return false
    }
    showAppToast(t.welcome)
    keeper.completeSignIn({ accountId, imToken })
    return true
  }
}

async function keepAccount(): Promise<boolean> {
  const question = { title: t.pendingTitle, text: t.pending, ok: t.withdraw, cancel: t.stillDelete, dismissible: false }
  if (!(await confirm(question))) return false
  const { code, message } = await authApi.withdrawAccountCancellation()
  const isKept = code === ReplyCode.ok
  showAppToast(isKept ? t.withdrawn : (message ?? t.notWithdrawn))
  // The welcome would take its place before anybody has read it.
  if (isKept) await toastGone()
  return isKept
}
