import { makeAutoObservable, runInAction } from 'mobx'
import { succeeded } from '#common/im/codes.ts'
import { ONLINE } from '#common/im/records.ts'
import { im } from '#im/sdk/im.ts'
import { session } from '#im/session.ts'

const subscriptionSeconds = 604_800
const batch = 100

/** Who is online, as far as it is shown to me. Lists tell which accounts they are showing. */
export class Presence {
  readonly online = new Set<string>()
  private readonly watched = new Set<string>()
  private listening = false

  constructor(private readonly service: Pick<typeof im, 'call' | 'on'> = im) {
    makeAutoObservable<Presence, 'service' | 'watched' | 'listening'>(this, { service: false, watched: false, listening: false })
  }

  start(): void {
    if (this.listening) return
    this.listening = true
    this.service.on('onUserStatusChanged', ({ statuses }) => this.keep(statuses))
    this.service.on('onDataSync', () => this.watchAgain())
  }

  isOnline(accountId: string): boolean {
    return this.online.has(accountId)
  }

  async watch(accountIds: readonly string[]): Promise<void> {
    const unknown = accountIds.filter(id => !this.watched.has(id))
    for (const id of unknown) this.watched.add(id)
    for (let start = 0; start < unknown.length; start += batch) {
      const part = unknown.slice(start, start + batch)
      const { code } = await this.service.call('subscribeUserStatus', { accountIds: part, duration: subscriptionSeconds, immediateSync: true })
      if (!succeeded(code)) for (const id of part) this.watched.delete(id)
    }
  }

  /** The service forgets who watches whom when a device goes. */
  private watchAgain(): void {
    const accountIds = [...this.watched]
    this.watched.clear()
    void this.watch(accountIds)
  }

  keep(statuses: readonly { accountId: string; statusType: number }[]): void {
    runInAction(() => {
      for (const { accountId, statusType } of statuses) {
        if (statusType === ONLINE) this.online.add(accountId)
        else this.online.delete(accountId)
      }
    })
  }

  reset(): void {
    this.online.clear()
    this.watched.clear()
  }
}
export const presence = new Presence()
session.onStart(() => presence.start())
session.onReset(() => presence.reset())
