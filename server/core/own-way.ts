import type { Database, Reader, Tx } from './database.ts'

/** A database as one device or account writes to it. */
export abstract class OwnWay implements Database {
  constructor(protected readonly db: Database) {}

  abstract write<T>(work: (tx: Tx) => Promise<T>): Promise<T>

  writeOften<T>(turn: string, work: (tx: Tx) => Promise<T>): Promise<T> {
    return this.db.writeOften(turn, work)
  }

  get read(): Reader {
    return this.db.read
  }

  inOrder(): Database {
    return this
  }

  now(): number {
    return this.db.now()
  }

  close(): Promise<void> {
    return this.db.close()
  }
}
