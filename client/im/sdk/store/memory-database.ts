import type { ConversationId } from '#common/im/records.ts'
import {
  createPerTable,
  type Database,
  type MessageRange,
  type MessageRow,
  primaryKeys,
  type Reader,
  type Table,
  type Tables,
  type Tx,
} from './database.ts'

/** Keeps the data until the app is closed. For browsers that do not allow the app to store anything. */
export class MemoryDatabase implements Database, Tx {
  readonly #tables = createPerTable(() => new Map<string, Tables[Table]>())
  #last: Promise<unknown> = Promise.resolve()

  read<Result>(work: (tx: Reader) => Promise<Result>): Promise<Result> {
    return this.write(work)
  }

  write<Result>(work: (tx: Tx) => Promise<Result>): Promise<Result> {
    const result = this.#last.then(() => work(this))
    this.#last = result.catch(() => {})
    return result
  }

  close(): void {}

  async get<Name extends Table>(table: Name, key: string): Promise<Tables[Name] | undefined> {
    return this.#tables[table].get(key) as Tables[Name] | undefined
  }

  async all<Name extends Table>(table: Name): Promise<Tables[Name][]> {
    return [...this.#tables[table].values()] as Tables[Name][]
  }

  async messages(conversationId: ConversationId, { after = 0, before = Infinity, prefer, limit = Infinity }: MessageRange): Promise<MessageRow[]> {
    const found = this.allMessages()
      .filter(row => row.conversationId === conversationId && -row.order > after && -row.order < before)
      .sort((a, b) => b.order - a.order)
    return prefer === 'newest' ? found.slice(-limit) : found.slice(0, limit)
  }

  async queued(): Promise<MessageRow[]> {
    return this.allMessages()
      .filter(row => row.queued !== undefined)
      .sort((a, b) => Number(a.queued) - Number(b.queued))
  }

  put<Name extends Table>(table: Name, row: Tables[Name]): void {
    this.#tables[table].set(String(Reflect.get(row, primaryKeys[table])), row)
  }

  delete(table: Table, key: string): void {
    this.#tables[table].delete(key)
  }
  private allMessages(): MessageRow[] {
    return [...this.#tables.messages.values()] as MessageRow[]
  }
}
