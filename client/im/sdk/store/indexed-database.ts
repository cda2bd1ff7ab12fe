import { type IDBPDatabase, type IDBPTransaction, openDB } from 'idb'
import type { ConversationId } from '#common/im/records.ts'
import { type Database, type MessageRange, type MessageRow, primaryKeys, type Reader, type Table, type Tables, type Tx } from './database.ts'

const tables = Object.keys(primaryKeys) as Table[]

/** Stores the data of an account in the browser. Each account has its own database. */
export class IndexedDatabase implements Database {
  private constructor(private readonly db: IDBPDatabase) {}

  static async open(account: string): Promise<IndexedDatabase> {
    const db = await openDB(`tovrel ${account}`, 1, {
      upgrade(db) {
        for (const name of tables) {
          const store = db.createObjectStore(name, { keyPath: primaryKeys[name] })
          if (name !== 'messages') continue
          store.createIndex('inOrder', ['conversationId', 'order'])
          store.createIndex('queued', 'queued')
        }
      },
      /** Called when a tab with a newer version of the app waits for this one to close the database. */
      blocking: (_current, _blocked, event) => (event.target as IDBDatabase).close(),
    })
    return new IndexedDatabase(db)
  }

  read<Result>(work: (tx: Reader) => Promise<Result>): Promise<Result> {
    return work(new IndexedDatabaseTx(this.db.transaction(tables, 'readonly')))
  }

  async write<Result>(work: (tx: Tx) => Promise<Result>): Promise<Result> {
    const tx = this.db.transaction(tables, 'readwrite')
    const done = tx.done
    // Prevents an unhandled rejection. The error is thrown below.
    done.catch(() => {})
    try {
      const result = await work(new IndexedDatabaseTx(tx))
      await done
      return result
    } catch (error) {
      if (tx.error === null) abort(tx)
      throw tx.error ?? error
    }
  }

  close(): void {
    this.db.close()
  }
}

type Transaction = IDBPTransaction<unknown, string[], 'readonly' | 'readwrite'>

function abort(tx: Transaction): void {
  try {
    tx.abort()
  } catch {
    // There is nothing to abort: the transaction has ended already.
  }
}

class IndexedDatabaseTx implements Tx {
  constructor(private readonly tx: Transaction) {}

  get<Name extends Table>(table: Name, key: string): Promise<Tables[Name] | undefined> {
    return this.tx.objectStore(table).get(key)
  }

  all<Name extends Table>(table: Name): Promise<Tables[Name][]> {
    return this.tx.objectStore(table).getAll()
  }

  async messages(conversationId: ConversationId, { after = 0, before = Infinity, prefer, limit }: MessageRange): Promise<MessageRow[]> {
    const index = this.tx.objectStore('messages').index('inOrder')
    const range = IDBKeyRange.bound([conversationId, -before], [conversationId, -after], true, true)
    if (prefer === 'newest' || limit === undefined) return (await index.getAll(range, limit)).reverse()
    const rows: MessageRow[] = []
    for (let cursor = await index.openCursor(range, 'prev'); cursor && rows.length < limit; cursor = await cursor.continue()) rows.push(cursor.value)
    return rows
  }

  queued(): Promise<MessageRow[]> {
    return this.tx.objectStore('messages').index('queued').getAll()
  }

  put<Name extends Table>(table: Name, row: Tables[Name]): void {
    // Ignores the rejection: a failure aborts the transaction, and `write` throws the error.
    this.tx
      .objectStore(table)
      .put?.(row)
      .catch(() => {})
  }

  delete(table: Table, key: string): void {
    this.tx
      .objectStore(table)
      .delete?.(key)
      .catch(() => {})
  }
}
