import SqliteDatabase, { type Database } from 'better-sqlite3'
import { SetupProblem } from './setup-problem.ts'

/**
 * Keeps a second server away from a file until `release`. The system forgets the lock with the process,
 * so none is left behind by a crash or a power cut.
 */
export function lockFile(file: string): { release(): void } {
  let lock: Database | undefined
  try {
    lock = new SqliteDatabase(`${file}.lock`, { timeout: 0 })
    lock.pragma('journal_mode = MEMORY')
    lock.exec('BEGIN EXCLUSIVE')
    // The files of another user only fail when they are written.
    lock.pragma('user_version = 1')
  } catch (error) {
    lock?.close()
    const { code, message } = error as Error & { code?: string }
    if (code !== 'SQLITE_BUSY') throw new SetupProblem(`The database ${file} cannot be written: ${message}`)
    throw new SetupProblem(`Another server is running on ${file}. Stop it first, or start this one with a DATA_DIR of its own.`)
  }
  return { release: () => void lock.close() }
}
