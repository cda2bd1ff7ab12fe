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

const pageSize = 100

const extensionOf = ({ serverExtension }: User): AiUserExtension => readJsonRecord(serverExtension)

/** The AI users, and this account's conversations with them. Empty if the service has no AI model. */
export class AiUsers {
  users: readonly User[] = []
  /** This account's conversations with AI users, by account id (see `AiBot`). */
  bots: ReadonlyMap<string, AiBot> = new Map()
  readonly #service
  #stop = () => {}

  constructor(service: Pick<Im, 'call' | 'follow'> = im) {
    this.#service = service
    makeAutoObservable(this, { users: observableRef, bots: observableRef })
  }

  /** AI users that people can chat with, and mention in other chats. */
  get mentionable(): readonly User[] {
    return this.users.filter(user => extensionOf(user).aiChat === 1)
  }

  /** AI users that are shown above the conversation list. */
  get pinned(): readonly User[] {
    return this.users.filter(({ accountId }) => this.isPinned(accountId))
  }

  get translator(): User | undefined {
    return this.users.find(({ accountId }) => accountId === TRANSLATOR)
  }

  isPinned(accountId: string): boolean {
    return this.mayPin(accountId) && !this.readUnpinned().includes(aiUserOf(accountId))
  }

  /** True for AI users that are pinned by default. The person can unpin only these, and pin them again. */
  mayPin(accountId: string): boolean {
    const user = this.find(accountId)
    return user !== undefined && extensionOf(user).pinDefault === 1
  }

  setPinned(accountId: string, on: boolean): Promise<ImResult> {
    const user = aiUserOf(accountId)
    const others = this.readUnpinned().filter(id => id !== user)
    return this.#service.call('updateSelfUserProfile', { serverExtension: JSON.stringify({ unpinAIUsers: on ? others : [...others, user] }) })
  }

  welcomeOf(accountId: string): AiUserExtension['welcomeText'] {
    const user = this.find(accountId)
    return user && extensionOf(user).welcomeText
  }

  /** Starts a conversation, or returns one that has no messages yet. */
  async startConversation(accountId: string): Promise<ImResult<AiBot>> {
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
      onAIUsersChanged: ({ users }) => this.setUsers(users),
      // Loads the names of the conversations again: the service names a new one after its first question.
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

  private find(accountId: string): User | undefined {
    const id = aiUserOf(accountId)
    return this.users.find(user => user.accountId === id)
  }

  private readUnpinned(): string[] {
    return readList(readJsonRecord(people.user(session.accountId)?.serverExtension).unpinAIUsers, item => readText(item))
  }

  private setUsers(users: readonly User[]): void {
    this.users = users
    people.keep(users)
  }

  private async load(): Promise<void> {
    const { code, data } = await this.#service.call('getAIUserList')
    if (!succeeded(code) || !data) return
    this.setUsers(data)
    if (data.length > 0) await this.loadBots()
  }

  /** Loads all conversations with AI users. If a request fails, `bots` stays as it was. */
  private async loadBots(): Promise<void> {
    const bots = new Map<string, AiBot>()
    for (let pageToken: string | undefined, more = true; more; ) {
      const { code, data, errorDetails } = await this.#service.call('getUserAIBotList', { pageToken, limit: pageSize })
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
