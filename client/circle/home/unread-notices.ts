import { makeAutoObservable, runInAction } from 'mobx'
import { im } from '#im/sdk/im.ts'
import { session } from '#im/session.ts'
import { ask } from '#net/backend.ts'

/** Milliseconds. Notices that arrive within this time cause a single request. */
const gatheredFor = 1000

/** Counts the unread notices of the community for the tab bar. */
class UnreadNotices {
  unread = 0
  /** A counter that open lists of notices and comments watch: when it grows, they load again. */
  changes = 0
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor() {
    makeAutoObservable(this)
    im.on('onDataSync', () => void this.refresh())
    im.on('onCircleNotices', () => {
      this.#timer ??= setTimeout(() => void this.refresh(), gatheredFor)
    })
  }

  setUnread(unread: number): void {
    this.unread = Math.max(0, unread)
  }

  async refresh(): Promise<void> {
    this.forgetTimer()
    const { data } = await ask('GET /api/circle/notifications/unread-count')
    if (!data) return
    runInAction(() => {
      this.setUnread(data.unreadCount)
      this.changes++
    })
  }

  reset(): void {
    this.forgetTimer()
    this.unread = 0
  }

  private forgetTimer(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }
}
export const unreadNotices = new UnreadNotices()
session.onReset(() => unreadNotices.reset())
