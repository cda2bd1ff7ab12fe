import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ImEventFrame } from '#common/im/operations.ts'
import type { Conversation } from '#common/im/records.ts'
import { ImClient } from '#im/sdk/client.ts'
import { MemoryDatabase } from '#im/sdk/store/memory-database.ts'
import { FakeService } from '#im/sdk/testing.ts'
import { ConversationList } from './conversation-list.ts'

const conversationId = 'me|2|t'
const soon = (ms = 100) => vi.advanceTimersByTimeAsync(ms)
let shared: MemoryDatabase
let tab: Tab
let other: Tab

/** A browser tab with its own connection. It may have received fewer events than another tab. */
class Tab {
  readonly service = new FakeService()
  readonly client = new ImClient({ openSocket: this.service.openSocket, openDatabase: async () => shared, upload: async () => ({ url: '' }) })
  readonly list = new ConversationList(this.client)
  name = 'old'
  upTo = 5

  /** Logs in. The reply tells the tab to load all data again. */
  async logIn(): Promise<void> {
    this.service.login = { seq: this.upTo, fullReload: true }
    this.service.reply = ({ op }) => {
      const team = { conversationId, type: 2, name: this.name, unreadCount: 0, sortOrder: 1, clearedUpTo: 0, readTime: 0 } as Conversation
      const list = { conversations: [team], offset: 1, finished: true }
      return op === 'sendMessage' ? undefined : { upTo: this.upTo, data: op === 'getConversationList' ? list : [] }
    }
    this.service.sockets.at(-1)?.onclose?.()
    void this.client.login('me', 'token')
    await soon(1000)
  }

  async receive(seq: number, event: ImEventFrame['event'], data: object): Promise<void> {
    this.upTo = seq
    this.service.sockets.at(-1)?.onmessage?.({ data: JSON.stringify({ seq, event, data }) })
    await soon()
  }

  async receiveNewName(seq = 6): Promise<void> {
    this.name = 'new'
    await this.receive(seq, 'onTeamInfoUpdated', { team: { teamId: 't', name: 'new' } })
  }

  receiveMessage(seq: number): Promise<void> {
    const message = { messageClientId: `c${seq}`, messageServerId: `${seq}`, conversationType: 2, senderId: 'ann', receiverId: 't', createTime: seq }
    return this.receive(seq, 'onReceiveMessages', { messages: [message], unreadCount: 1 })
  }
}

/** Delivers messages between tabs with a delay. */
class SlowChannel {
  static all = new Set<SlowChannel>()
  onmessage: ((message: { data: unknown }) => void) | undefined

  constructor() {
    SlowChannel.all.add(this)
  }
  postMessage(data: unknown): void {
    setTimeout(() => {
      for (const channel of SlowChannel.all) if (channel !== this) channel.onmessage?.({ data })
    }, 50)
  }
  close(): void {
    SlowChannel.all.delete(this)
  }
}

beforeEach(async () => {
  vi.useFakeTimers()
  vi.stubGlobal('BroadcastChannel', SlowChannel)
  shared = new MemoryDatabase()
  ;[tab, other] = [new Tab(), new Tab()]
  tab.list.start('me')
  await tab.logIn()
  await other.logIn()
})
afterEach(() => {
  for (const { client } of [tab, other]) void client.logout()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test.each<[string, () => Promise<void>]>([
  [
    'an older list that another tab is still loading',
    async () => {
      void other.list.load()
      await tab.receiveNewName()
      await other.receiveNewName()
    },
  ],
  [
    'another tab that reloads everything with older data',
    async () => {
      await tab.receiveNewName()
      await other.logIn()
    },
  ],
  [
    'another tab that has just begun to reload everything',
    async () => {
      other.upTo = 9
      await other.logIn()
      await tab.receiveNewName(10)
    },
  ],
  [
    'a message that another tab is sending',
    async () => {
      void other.client.sendMessage(other.client.createTextMessage('hi'), conversationId)
      await tab.receiveNewName()
    },
  ],
  [
    'higher sequence numbers from before the service restored a backup',
    async () => {
      Object.assign(tab, { upTo: 2, name: 'new' })
      await tab.logIn()
    },
  ],
])("a team's new name stays in the list, despite %s", async (_, happens) => {
  await happens()
  const names = async () => [tab.list.rows.get(conversationId), await shared.get('conversations', conversationId)].map(row => row?.name)
  expect(await names()).toEqual(['new', 'new'])
  await tab.receiveMessage(tab.upTo + 1)
  expect(await names()).toEqual(['new', 'new'])
})
