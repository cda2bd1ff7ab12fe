import SqliteDatabase from 'better-sqlite3'

/**
 * Keeps a second server away from a file until `release`. The system forgets the lock with the process,
 * so none is left behind by a crash or a power cut.
 */
export function lockFile(file: string): { release(): void } {
  const lock = new SqliteDatabase(`${file}.lock`, { timeout: 0 })
  try {
    lock.pragma('journal_mode = MEMORY')
    lock.exec('BEGIN EXCLUSIVE')
  } catch (error) {
    lock.close()
    if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error
    throw new Error(`Another server is running on ${file}. Stop it first, or start this one with a DATA_DIR of its own.`)
  }
  return { release: () => void lock.close() }
}
