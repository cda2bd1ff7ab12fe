import { makeAutoObservable, runInAction } from 'mobx'
import { im } from '#im/sdk/im.ts'
import { session } from '#im/session.ts'
import { ask } from '#net/backend.ts'

const askedEvery = 30_000

/** What the tab bar knows of the circle before its pages are there. */
class CircleNews {
  /** Notices that nobody has read. */
  unread = 0
  /** How often the circle's tab was tapped while it was open: its lists go back to the top and ask anew. */
  taps = 0
  #timer: ReturnType<typeof setInterval> | undefined

  constructor() {
    makeAutoObservable(this)
  }

  tap(): void {
    this.taps++
  }

  setUnread(unread: number): void {
    this.unread = unread
  }

  async refresh(): Promise<void> {
    const { data } = await ask('GET /api/circle/notifications/unread-count')
    if (data) runInAction(() => this.setUnread(data.unreadCount))
  }

  start(): void {
    void this.refresh()
    clearInterval(this.#timer)
    // An app that nobody looks at asks for nothing.
    this.#timer = setInterval(() => document.visibilityState === 'visible' && im.status === 'logined' && void this.refresh(), askedEvery)
  }

  reset(): void {
    clearInterval(this.#timer)
    this.unread = 0
  }
}
export const circleNews = new CircleNews()
session.onStart(() => circleNews.start())
session.onReset(() => circleNews.reset())
