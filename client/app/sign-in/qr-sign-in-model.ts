import { makeAutoObservable, runInAction } from 'mobx'
import { signInLink } from '#client/media/qr-codes/qr-links.ts'
import { ReplyCode } from '#common/reply.ts'
import { pause } from '#platform/pause.ts'
import { authApi } from './auth-api.ts'
import { enterAccount } from './enter-account.ts'
import { t } from './sign-in-texts.ts'

const pollInterval = 1500

/** Signs a computer in by a QR code, which the person scans with a phone that is signed in. */
export class QrSignInModel {
  /** The content of the QR code; "" until it has loaded. */
  link = ''
  state: 'waiting' | 'scanned' | 'over' = 'waiting'
  /** Why the code is no longer valid. */
  message = ''
  #running = new AbortController()

  constructor() {
    makeAutoObservable(this)
    void this.renew()
  }

  async renew(): Promise<void> {
    this.dispose()
    this.#running = new AbortController()
    const { signal } = this.#running
    this.link = ''
    this.state = 'waiting'
    const { code, message, data } = await authApi.makeQrTicket()
    if (signal.aborted) return
    if (code !== ReplyCode.ok || !data) return this.end(message)
    runInAction(() => {
      this.link = signInLink(data.ticket)
    })
    while (!signal.aborted) {
      await pause(pollInterval)
      if (!signal.aborted) await this.poll(data.key, signal)
    }
  }

  dispose(): void {
    this.#running.abort()
  }

  private async poll(key: string, signal: AbortSignal): Promise<void> {
    const { code, message, data } = await authApi.pollQrTicket(key)
    if (data?.state === 'confirmed') {
      // Signs in even if the person has left the form with the QR code meanwhile, because they have confirmed it on the phone.
      this.dispose()
      if (!(await enterAccount(data.answer))) this.end()
      return
    }
    // After a network error, the QR code stays valid.
    if (signal.aborted || code < 0) return
    if (!data || data.state === 'over') this.end(message)
    else this.setState(data.state)
  }

  private setState(state: 'waiting' | 'scanned'): void {
    this.state = state
  }

  private end(message = t.codeOver): void {
    this.dispose()
    this.state = 'over'
    this.message = message
  }
}
