import { makeAutoObservable, runInAction } from 'mobx'
import { succeeded } from '#common/im/codes.ts'
import { im } from '#im/sdk/im.ts'
import { session } from '#im/session.ts'

/** How many requests wait to be looked at, for the badges. */
export class FriendRequests {
  unread = 0
  private listening = false

  constructor(private readonly service: Pick<typeof im, 'call' | 'on'> = im) {
    makeAutoObservable<FriendRequests, 'service' | 'listening'>(this, { service: false, listening: false })
  }

  start(): void {
    if (!this.listening) {
      this.listening = true
      this.service.on('onFriendAddApplication', () => void this.count())
      this.service.on('onFriendAddRejected', () => void this.count())
      this.service.on('onFriendAdded', () => void this.count())
    }
    void this.count()
  }

  async markRead(): Promise<void> {
    if (succeeded((await this.service.call('setAddApplicationRead')).code)) this.reset()
  }

  reset(): void {
    this.unread = 0
  }

  private async count(): Promise<void> {
    const { code, data } = await this.service.call('getAddApplicationUnreadCount')
    if (succeeded(code)) runInAction(() => Object.assign(this, { unread: data ?? 0 }))
  }
}
export const friendRequests = new FriendRequests()
session.onStart(() => friendRequests.start())
session.onReset(() => friendRequests.reset())
