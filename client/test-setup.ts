import { isMainThread } from 'node:worker_threads'
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { afterAll, vi } from 'vitest'

const put = (name: string, value: unknown) => Object.defineProperty(globalThis, name, { value, configurable: true, writable: true })

/** Node has no phone around it, or one that speaks the machine's language. */
put('navigator', { language: 'zh-CN' })

/**
 * The app's tests run in threads. A thread keeps packages loaded for its next file, but not the app, whose modules
 * remember much. The server keeps nothing outside its data folder: its tests share all of it.
 */
if (!isMainThread) {
  vi.resetModules()
  put('indexedDB', new IDBFactory())
  // Threads would hear each other as the tabs of a browser do.
  put('BroadcastChannel', undefined)
}

/** On a busy machine a second is nothing: only what never comes takes this long. */
const { waitFor } = vi
vi.waitFor = (callback, options = 20_000) => waitFor(callback, options)

/** What a file has put in the place of something is gone for the next. */
afterAll(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})
