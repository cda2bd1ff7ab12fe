import { createReadStream } from 'node:fs'
import { access, mkdir, open, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'

/** The first and the last byte. */
export interface Range {
  start: number
  end: number
}

/** Where uploaded files lie, by their keys. All servers see the same ones. */
export interface FileStore {
  /** False when there is one already: a file never changes. What breaks off does not stay. */
  write(key: string, content: AsyncIterable<Uint8Array>): Promise<boolean>
  read(key: string, range?: Range): Readable
  /** For programs that read files from a disk. Fails before the work begins when the file cannot be reached. */
  onDisk<T>(key: string, work: (place: string) => Promise<T>): Promise<T>
  remove(key: string): Promise<void>
}

export class FileFolder implements FileStore {
  constructor(private readonly folder: string) {}

  async write(key: string, content: AsyncIterable<Uint8Array>): Promise<boolean> {
    const place = this.placeOf(key)
    await mkdir(dirname(place), { recursive: true })
    const file = await open(place, 'wx').catch(error => (error.code === 'EEXIST' ? undefined : Promise.reject(error)))
    if (!file) return false
    try {
      await pipeline(content, file.createWriteStream({ flush: true }))
      return true
    } catch (error) {
      await file.close().catch(() => {})
      await this.remove(key)
      throw error
    }
  }

  read(key: string, range?: Range): Readable {
    return createReadStream(this.placeOf(key), range)
  }

  async onDisk<T>(key: string, work: (place: string) => Promise<T>): Promise<T> {
    const place = this.placeOf(key)
    await access(place)
    return work(place)
  }

  remove(key: string): Promise<void> {
    return rm(this.placeOf(key), { force: true })
  }

  private placeOf(key: string): string {
    return join(this.folder, key)
  }
}
