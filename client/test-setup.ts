import { readFileSync } from 'node:fs'
import { isMainThread } from 'node:worker_threads'
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { afterAll, expect, vi } from 'vitest'

const put = (name: string, value: unknown) => Object.defineProperty(globalThis, name, { value, configurable: true, writable: true })

/** Node has no phone around it, or one that speaks the machine's language. */
put('navigator', { language: 'zh-CN' })

/**
 * Files that run after each other share what is loaded. The server keeps nothing outside its data folder, so that is all
 * of it, unless a file mocks modules. The app's modules remember much: its tests, which run in threads, share packages alone.
 */
const mocks = readFileSync(expect.getState().testPath ?? '', 'utf8').includes('vi.mock(')
if (mocks || !isMainThread) vi.resetModules()
if (!isMainThread) {
  put('indexedDB', new IDBFactory())
  // Threads would hear each other as the tabs of a browser do.
  put('BroadcastChannel', undefined)
}

/** On a busy machine a second is nothing: only what never comes takes this long. */
const { waitFor } = vi
vi.waitFor = (callback, options = 60_000) => waitFor(callback, options)

/** What a file has put in the place of something is gone for the next. */
afterAll(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  if (mocks) vi.resetModules()
})
