import { makeAutoObservable, runInAction } from 'mobx'
import { signInLink } from '#client/media/qr-codes/qr-links.ts'
import { ReplyCode } from '#common/reply.ts'
import { pause } from '#platform/pause.ts'
import { authApi } from './auth-api.ts'
import { enterAccount } from './enter-account.ts'
import { t } from './sign-in-texts.ts'

const betweenPolls = 1500

/** A code that a phone scans, so that this browser signs in as its owner. */
export class QrSignInModel {
  /** What the code says; "" until there is one. */
  link = ''
  state: 'waiting' | 'scanned' | 'over' = 'waiting'
  /** Why it is over. */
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
      await pause(betweenPolls)
      if (!signal.aborted) await this.look(data.key, signal)
    }
  }

  dispose(): void {
    this.#running.abort()
  }

  private async look(key: string, signal: AbortSignal): Promise<void> {
    const { code, message, data } = await authApi.pollQrTicket(key)
    if (data?.state === 'confirmed') {
      // Also for who has turned to another way meanwhile: on the phone they said yes.
      this.dispose()
      if (!(await enterAccount(data.answer))) this.end()
      return
    }
    // A short break of the network is no reason for a new code.
    if (signal.aborted || code < 0) return
    if (!data || data.state === 'over') this.end(message)
    else this.follow(data.state)
  }

  private follow(state: 'waiting' | 'scanned'): void {
    this.state = state
  }

  private end(message = t.codeOver): void {
    this.dispose()
    this.state = 'over'
    this.message = message
  }
}
