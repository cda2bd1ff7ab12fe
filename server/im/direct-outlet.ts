import type { Reader } from '#server/core/database.ts'
import type { Outlet } from '#server/core/outlet.ts'
import { findNewestSeq } from './event-log.ts'

/** For one server, which stores one after another: everything leaves at once. */
export class DirectOutlet implements Outlet {
  sentUpTo = 0

  async start(db: Reader): Promise<void> {
    this.sentUpTo = await findNewestSeq(db)
  }

  add(seq: number, send: () => void): void {
    this.sentUpTo = seq
    send()
  }

  async catchUp(): Promise<void> {}
}
