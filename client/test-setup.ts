import { readFileSync } from 'node:fs'
import { isMainThread } from 'node:worker_threads'
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { afterAll, expect, vi } from 'vitest'

const put = (name: string, value: unknown) => Object.defineProperty(globalThis, name, { value, configurable: true, writable: true })

/** Node has no `navigator`, or one with the language of the machine. */
put('navigator', { language: 'zh-CN' })

/**
 * Test files that run one after another share their modules. Tests of the app run in threads, and load them again for each file,
 * because these modules keep state. Tests of the server only do so if they mock modules.
 */
const mocks = readFileSync(expect.getState().testPath ?? '', 'utf8').includes('vi.mock(')
if (mocks || !isMainThread) vi.resetModules()
if (!isMainThread) {
  put('indexedDB', new IDBFactory())
  // Browsers connect the tabs of the app through this channel. In the tests, it would connect the threads.
  put('BroadcastChannel', undefined)
}

/** Lets `vi.waitFor` wait up to a minute, because busy machines are slow. Only failing tests wait for so long. */
const { waitFor } = vi
vi.waitFor = (callback, options = 60_000) => waitFor(callback, options)

/** Removes the mocks of this file, so that the next one starts without them. */
afterAll(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  if (mocks) vi.resetModules()
})
