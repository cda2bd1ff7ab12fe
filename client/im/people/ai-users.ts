import { makeAutoObservable, observableRef, runInAction } from 'mobx'
import { type AiBot, type AiUserExtension, aiUserOf, isAiAccount, TRANSLATOR } from '#common/ai.ts'
import { succeeded } from '#common/im/codes.ts'
import { readConversationId } from '#common/im/ids.ts'
import type { User } from '#common/im/records.ts'
import { readJsonRecord, readList, readText } from '#common/lenient.ts'
import { im } from '#im/sdk/im.ts'
import type { Im, ImResult } from '#im/sdk/types.ts'
import { session } from '#im/session.ts'
import { log } from '#platform/log.ts'
import { people } from './people.ts'

const page = 100

const extensionOf = ({ serverExtension }: User): AiUserExtension => readJsonRecord(serverExtension)

/** Those for whom a model speaks, and the conversations that I have with them. Nobody, where the service has no model. */
export class AiUsers {
  users: readonly User[] = []
  /** By account. */
  bots: ReadonlyMap<string, AiBot> = new Map()
  readonly #service
  #stop = () => {}

  constructor(service: Pick<Im, 'call' | 'follow'> = im) {
    this.#service = service
    makeAutoObservable(this, { users: observableRef, bots: observableRef })
  }

  /** People may talk to them, and name them in their chats. */
  get talking(): readonly User[] {
    return this.users.filter(user => extensionOf(user).aiChat === 1)
  }

  /** Above the conversations. */
  get pinned(): readonly User[] {
    return this.users.filter(({ accountId }) => this.isPinned(accountId))
  }

  get translator(): User | undefined {
    return this.users.find(({ accountId }) => accountId === TRANSLATOR)
  }

  isPinned(accountId: string): boolean {
    return this.mayPin(accountId) && !this.takenAway().includes(aiUserOf(accountId))
  }

  /** Only who stands there by default can be taken away, and put back. */
  mayPin(accountId: string): boolean {
    const user = this.of(accountId)
    return user !== undefined && extensionOf(user).pinDefault === 1
  }

  pin(accountId: string, on: boolean): Promise<ImResult> {
    const user = aiUserOf(accountId)
    const others = this.takenAway().filter(id => id !== user)
    return this.#service.call('updateSelfUserProfile', { serverExtension: JSON.stringify({ unpinAIUsers: on ? others : [...others, user] }) })
  }

  welcomeOf(accountId: string): AiUserExtension['welcomeText'] {
    const user = this.of(accountId)
    return user && extensionOf(user).welcomeText
  }

  /** A conversation in which nothing was said yet. */
  async begin(accountId: string): Promise<ImResult<AiBot>> {
    const result = await this.#service.call('addUserAIBot', { accountId })
    const { data } = result
    if (succeeded(result.code) && data) runInAction(() => (this.bots = new Map(this.bots).set(data.accid, data)))
    return result
  }

  start(): void {
    this.reset()
    const service = this.#service
    this.#stop = service.follow({
      onDataSync: () => void this.load(),
      onAIUsersChanged: ({ users }) => this.take(users),
      // What it is about is known as soon as something was said there.
      onConversationCreated: ({ conversation }) => {
        if (isAiAccount(readConversationId(conversation.conversationId).target)) void this.loadBots()
      },
    })
    void this.load()
  }

  reset(): void {
    this.#stop()
    this.users = []
    this.bots = new Map()
  }

  private of(accountId: string): User | undefined {
    const id = aiUserOf(accountId)
    return this.users.find(user => user.accountId === id)
  }

  private takenAway(): string[] {
    return readList(readJsonRecord(people.user(session.accountId)?.serverExtension).unpinAIUsers, item => readText(item))
  }

  private take(users: readonly User[]): void {
    this.users = users
    people.keep(users)
  }

  private async load(): Promise<void> {
    const { code, data } = await this.#service.call('getAIUserList')
    if (!succeeded(code) || !data) return
    this.take(data)
    if (data.length > 0) await this.loadBots()
  }

  /** What was known before stays when a page cannot be had. */
  private async loadBots(): Promise<void> {
    const bots = new Map<string, AiBot>()
    for (let pageToken: string | undefined, more = true; more; ) {
      const { code, data, errorDetails } = await this.#service.call('getUserAIBotList', { pageToken, limit: page })
      if (!succeeded(code) || !data) return log(`[AIRobotManager] getUserAIBotList failed: ${errorDetails}`)
      for (const bot of data.bots) bots.set(bot.accid, bot)
      pageToken = data.nextToken
      more = data.hasMore && pageToken !== ''
    }
    runInAction(() => (this.bots = bots))
  }
}
export const aiUsers = new AiUsers()
session.onStart(() => aiUsers.start())
session.onReset(() => aiUsers.reset())
