import { makeAutoObservable, observableShallow, runInAction } from 'mobx'
import { succeeded } from '#common/im/codes.ts'
import type { Friend, User } from '#common/im/records.ts'
import { im } from '#im/sdk/im.ts'
import { session } from '#im/session.ts'

/** The largest question that the service takes. */
const batch = 150

/**
 * Everybody that this device has heard of. Reading an unknown account in an observer
 * asks for it, together with all others that are asked for at the same moment.
 */
export class People {
  readonly users = new Map<string, User>()
  readonly friends = new Map<string, Friend>()
  private readonly wanted = new Set<string>()
  private readonly asked = new Set<string>()

  constructor(private readonly service: Pick<typeof im, 'call'> = im) {
    makeAutoObservable<People, 'service' | 'wanted' | 'asked'>(this, {
      users: observableShallow,
      friends: observableShallow,
      service: false,
      wanted: false,
      asked: false,
      user: false,
      nameOf: false,
      avatarOf: false,
    })
  }

  user(accountId: string): User | undefined {
    const user = this.users.get(accountId) ?? this.friends.get(accountId)?.userProfile
    if (!user && accountId) this.want(accountId)
    return user
  }

  /** The alias that I gave, else the nickname, else the account. */
  nameOf(accountId: string): string {
    return this.friends.get(accountId)?.alias.trim() || this.user(accountId)?.name.trim() || accountId
  }

  avatarOf(accountId: string): string {
    return this.user(accountId)?.avatar ?? ''
  }

  keep(users: readonly User[]): void {
    for (const user of users) this.users.set(user.accountId, user)
  }

  reset(): void {
    this.users.clear()
    this.friends.clear()
    this.asked.clear()
  }

  private want(accountId: string): void {
    if (this.asked.has(accountId)) return
    this.asked.add(accountId)
    if (this.wanted.size === 0) queueMicrotask(() => void this.fetch())
    this.wanted.add(accountId)
  }

  private async fetch(): Promise<void> {
    const accountIds = [...this.wanted]
    this.wanted.clear()
    for (let start = 0; start < accountIds.length; start += batch) {
      const part = accountIds.slice(start, start + batch)
      const { code, data } = await this.service.call('getUserList', { accountIds: part })
      if (succeeded(code)) runInAction(() => this.keep(data ?? []))
      else for (const accountId of part) this.asked.delete(accountId)
    }
  }
}
export const people = new People()
session.onReset(() => people.reset())
