import SqliteDatabase, { type Database as Connection, type Statement } from 'better-sqlite3'
import {
  type CompiledQuery,
  type DatabaseConnection,
  type Driver,
  type Generated,
  Kysely,
  type QueryResult,
  SqliteAdapter,
  SqliteIntrospector,
  SqliteQueryCompiler,
} from 'kysely'
import type { ImEvent, ImEvents } from '#common/im/operations.ts'
import type { App } from './app.ts'
import type { Devices } from './devices.ts'
import type { DomainEvents } from './events.ts'
import { lockFile } from './file-lock.ts'

/**
 * Every table of the database. Each module adds its own beside its migrations:
 * `declare module '#server/core/database.ts' { interface Tables { votes: VoteRow } }`
 */
// biome-ignore lint/suspicious/noEmptyInterface: modules add their tables to it
export interface Tables {}

/** For `Tables`: rows in which the database fills these columns when they are left out. */
export type Defaulted<Row, Columns extends keyof Row> = Omit<Row, Columns> & { [Column in Columns]: Generated<Row[Column]> }

/** For reading: also a write in progress is one, and then shows its own changes. */
export interface Reader extends Kysely<Tables> {
  /** The short way, for queries that are built already (see `statement`): answers the rows. */
  run(sql: string, parameters: readonly unknown[]): unknown[]
}

/** A write in progress: all of it is stored, or nothing. */
export interface Tx extends Reader {
  readonly now: number
  readonly devices: Devices
  /** Tells the other modules; what they change in answer is part of this write. */
  emit<Name extends keyof DomainEvents>(name: Name, data: DomainEvents[Name]): Promise<void>
  /** Numbers the event in the log of each account, and sends it to the connected devices after the commit. */
  deliver<Event extends ImEvent>(accounts: string | readonly string[], event: Event, data: ImEvents[Event]): Promise<void>
  /** Runs when the write is on disk: the place for everything that the outside can see. */
  afterCommit(action: () => void): void
}

/** What a write needs of the application around it. */
interface Surroundings extends Pick<App, 'clock' | 'devices' | 'events' | 'log'> {
  deliver(tx: Tx, accounts: readonly string[], event: ImEvent, data: unknown): Promise<void>
}

interface Outcome {
  settle(): void
  actions: readonly (() => void)[]
}

interface Pending {
  work: (tx: Tx) => Promise<unknown>
  resolve(value: unknown): void
  reject(error: unknown): void
}

/**
 * Reads and writes have separate connections, so nobody reads what may still be undone.
 * Writes that arrive together run one after another and share one commit.
 */
export class Database {
  readonly read: Reader
  private readonly tx: Tx
  private readonly writerConnection: Connection
  private readonly readerConnection: Connection
  private waiting: Pending[] = []
  private working: Promise<void> | undefined
  private actions: (() => void)[] = []
  /** Each server tells its own devices only. */
  private readonly lock: { release(): void }
  private readonly savepoint: Statement
  private readonly release: Statement

  constructor(
    file: string,
    private readonly app: Surroundings,
  ) {
    this.lock = lockFile(file)
    this.writerConnection = new SqliteDatabase(file)
    this.writerConnection.pragma('journal_mode = WAL')
    this.writerConnection.pragma('synchronous = FULL')
    this.writerConnection.pragma('foreign_keys = ON')
    // What a failing work would undo is kept in memory; and the log grows before it is worked into the file.
    this.writerConnection.pragma('temp_store = MEMORY')
    this.writerConnection.pragma('wal_autocheckpoint = 8000')
    this.readerConnection = new SqliteDatabase(file, { readonly: true })
    this.savepoint = this.writerConnection.prepare('SAVEPOINT one')
    this.release = this.writerConnection.prepare('RELEASE one')
    this.tx = this.createTx()
    this.read = kyselyOn(this.readerConnection)
  }

  /**
   * The work waits for nothing but the database, since all other writes wait for it:
   * no request, no timer, and no `write` of its own.
   */
  write<T>(work: (tx: Tx) => Promise<T>): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      this.waiting.push({ work, resolve: resolve as (value: unknown) => void, reject })
      this.working ??= this.workOff()
    })
  }

  async close(): Promise<void> {
    await this.working
    this.readerConnection.close()
    this.writerConnection.close()
    this.lock.release()
  }

  private async workOff(): Promise<void> {
    while (this.waiting.length > 0) {
      // One turn of the event loop, so that everything that has arrived shares the commit.
      await new Promise<void>(resolve => setImmediate(resolve))
      await this.commit(this.waiting.splice(0))
    }
    this.working = undefined
  }

  private async commit(batch: Pending[]): Promise<void> {
    const outcomes: Outcome[] = []
    try {
      this.writerConnection.exec('BEGIN IMMEDIATE')
      for (const pending of batch) outcomes.push(await this.runOne(pending))
      this.writerConnection.exec('COMMIT')
    } catch (error) {
      if (this.writerConnection.inTransaction) this.writerConnection.exec('ROLLBACK')
      for (const { reject } of batch) reject(error)
      return
    }
    for (const { settle, actions } of outcomes) {
      settle()
      if (actions.length === 0) continue
      // After the microtasks: whoever asked is answered before anybody hears of it, and before the next one is.
      await new Promise<void>(resolve => process.nextTick(resolve))
      for (const action of actions) this.runAction(action)
    }
  }

  /** A failing work undoes its own changes, not those of its neighbours. */
  private async runOne({ work, resolve, reject }: Pending): Promise<Outcome> {
    this.savepoint.run()
    const tx = this.openTx()
    try {
      const value = await work(tx)
      this.release.run()
      return { settle: () => resolve(value), actions: this.actions }
    } catch (error) {
      this.writerConnection.exec('ROLLBACK TO one; RELEASE one')
      return { settle: () => reject(error), actions: [] }
    }
  }

  /** One object for all works, since they run one after another. Its time never goes back, even when the clock is set back. */
  private openTx(): Tx {
    this.actions = []
    return Object.assign(this.tx, { now: Math.max(this.tx.now, this.app.clock.now()) })
  }

  /** What was written stays, and the other actions run. */
  private runAction(action: () => void): void {
    try {
      action()
    } catch (error) {
      this.app.log.error({ err: error }, 'action after a write failed')
    }
  }

  private createTx(): Tx {
    const { devices, events, deliver } = this.app
    const tx: Tx = Object.assign(kyselyOn(this.writerConnection), {
      now: 0,
      devices,
      emit: (name: keyof DomainEvents, data: unknown) => events.emit(tx, name, data as never),
      deliver: (accounts: string | readonly string[], event: ImEvent, data: unknown) =>
        deliver(tx, typeof accounts === 'string' ? [accounts] : accounts, event, data),
      afterCommit: (action: () => void) => void this.actions.push(action),
    })
    return tx
  }
}

function kyselyOn(file: Connection): Reader {
  const connection = new CachingConnection(file)
  const kysely = new Kysely<Tables>({
    dialect: {
      createAdapter: () => new SqliteAdapter(),
      createDriver: () => driverOf(connection),
      createIntrospector: db => new SqliteIntrospector(db),
      createQueryCompiler: () => new SqliteQueryCompiler(),
    },
  })
  return Object.assign(kysely, { run: (sql: string, parameters: readonly unknown[]) => connection.run(sql, parameters) })
}

/** Lists of ids come in every length, and each makes a statement of its own: long ones are not worth their memory. */
const mostParameters = 50

/** Keeps the prepared statements: preparing costs more than most queries. */
class CachingConnection implements DatabaseConnection {
  private readonly statements = new Map<string, Statement>()

  constructor(private readonly file: Connection) {}

  run(sql: string, parameters: readonly unknown[]): unknown[] {
    const statement = this.prepare(sql, parameters.length)
    if (statement.reader) return statement.all(parameters)
    statement.run(parameters)
    return []
  }

  async executeQuery<R>({ sql, parameters }: CompiledQuery): Promise<QueryResult<R>> {
    const statement = this.prepare(sql, parameters.length)
    if (statement.reader) return { rows: statement.all(parameters) as R[] }
    const { changes, lastInsertRowid } = statement.run(parameters)
    return { rows: [], numAffectedRows: BigInt(changes), insertId: BigInt(lastInsertRowid) }
  }

  streamQuery(): never {
    throw new Error('Read page by page instead of streaming')
  }

  private prepare(sql: string, parameters: number): Statement {
    if (parameters > mostParameters) return this.file.prepare(sql)
    const known = this.statements.get(sql)
    if (known) return known
    if (this.statements.size > 2000) this.statements.clear()
    const statement = this.file.prepare(sql)
    this.statements.set(sql, statement)
    return statement
  }
}

const driverOf = (connection: DatabaseConnection): Driver => ({
  async init() {},
  async acquireConnection() {
    return connection
  },
  async releaseConnection() {},
  async beginTransaction() {
    throw new Error('Write through Database.write')
  },
  async commitTransaction() {},
  async rollbackTransaction() {},
  async destroy() {},
})
