import type { ConversationId } from '#common/im/records.ts'
import { createPerTable, type MessageRange, type MessageRow, primaryKeys, type Reader, type Table, type Tables, type Tx } from './database.ts'

type Row = Tables[Table]

/** Collects changes for one transaction. Each row is read and written only once, however many events change it. */
export class WriteBuffer implements Tx {
  readonly #rows = createPerTable(() => new Map<string, Promise<Row | undefined>>())
  readonly #changes = createPerTable(() => new Map<string, Row | undefined>())

  /** Without a `target`, nothing is stored: the changes are only visible through this object. */
  constructor(
    private readonly source: Reader,
    private readonly target?: Tx,
  ) {}

  get<Name extends Table>(table: Name, key: string): Promise<Tables[Name] | undefined> {
    const rows = this.#rows[table]
    const row = rows.get(key) ?? this.source.get(table, key)
    rows.set(key, row)
    // Prevents an unhandled rejection if no caller waits for the row. A failure also aborts the transaction.
    row.catch(() => {})
    return row as Promise<Tables[Name] | undefined>
  }

  put<Name extends Table>(table: Name, row: Tables[Name]): void {
    this.change(table, String(Reflect.get(row, primaryKeys[table])), row)
  }

  delete(table: Table, key: string): void {
    this.change(table, key, undefined)
  }

  all<Name extends Table>(table: Name): Promise<Tables[Name][]> {
    this.flush()
    return this.source.all(table)
  }

  messages(conversationId: ConversationId, range: MessageRange): Promise<MessageRow[]> {
    this.flush()
    return this.source.messages(conversationId, range)
  }

  queued(): Promise<MessageRow[]> {
    this.flush()
    return this.source.queued()
  }

  flush(): void {
    const { target } = this
    if (!target) return
    for (const table of Object.keys(primaryKeys) as Table[]) {
      for (const [key, row] of this.#changes[table]) {
        if (row) target.put(table, row as never)
        else target.delete(table, key)
      }
      this.#changes[table].clear()
    }
  }

  private change(table: Table, key: string, row: Row | undefined): void {
    this.#rows[table].set(key, Promise.resolve(row))
    this.#changes[table].set(key, row)
  }
}
