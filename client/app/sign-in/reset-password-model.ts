import { makeAutoObservable, runInAction } from 'mobx'
import { phoneProblem, SmsCode } from '#client/mine/sms-code/sms-code.ts'
import { checkPasswordRule } from '#common/accounts.ts'
import { ReplyCode } from '#common/reply.ts'
import { say } from '#ui/language.ts'
import type { PageHandle } from '#ui/navigation.tsx'
import { showAppToast } from '#ui/toast.tsx'
import { authApi } from './auth-api.ts'
import { t } from './sign-in-texts.ts'

export class ResetPasswordModel {
  step: 1 | 2 = 1
  phone = ''
  password = ''
  repeated = ''
  busy = false
  readonly code = new SmsCode('resetPassword')

  readonly #page: PageHandle<string>

  constructor(page: PageHandle<string>) {
    this.#page = page
    makeAutoObservable(this, { code: false })
    page.onBack = () => this.stepBack()
  }

  change(values: Partial<Pick<ResetPasswordModel, 'phone' | 'password' | 'repeated'>>): void {
    Object.assign(this, values)
  }

  /** The backend looks at the code together with the new password. */
  next(): void {
    const problem = phoneProblem(this.phone) ?? (this.code.text ? undefined : t.noCode)
    if (problem) showAppToast(problem)
    else this.step = 2
  }

  async reset(): Promise<void> {
    if (this.busy) return
    const password = this.password.trim()
    const repeated = this.repeated.trim()
    const weakness = checkPasswordRule(password)
    if (weakness) return showAppToast(say(weakness))
    if (repeated !== password) return showAppToast(repeated ? t.different : t.resetRepeatHint)
    this.busy = true
    const { code, message } = await authApi.requestPasswordReset(password, this.phone, this.code.text)
    if (this.#page.signal.aborted) return
    runInAction(() => {
      this.busy = false
    })
    if (code !== ReplyCode.ok) return showAppToast(message ?? t.notReset)
    showAppToast(t.resetDone)
    this.#page.close(this.phone)
  }

  dispose(): void {
    this.code.dispose()
  }

  private stepBack(): boolean {
    if (this.step === 1) return false
    this.step = 1
    return true
  }
}
