import { makeAutoObservable, runInAction } from 'mobx'
import { im } from '#im/sdk/im.ts'
import { session } from '#im/session.ts'
import { ask } from '#net/backend.ts'

/** A crowd that likes a post is asked about once in a while. */
const gatheredFor = 1000

/** What the tab bar knows of the circle before its pages are there. */
class CircleNews {
  /** Notices that nobody has read. */
  unread = 0
  /** Grows when there may be other notices than before. */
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
export const circleNews = new CircleNews()
session.onReset(() => circleNews.reset())
