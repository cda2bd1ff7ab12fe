import { readFileSync } from 'node:fs'
import { isMainThread } from 'node:worker_threads'
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { afterAll, expect, vi } from 'vitest'

const put = (name: string, value: unknown) => Object.defineProperty(globalThis, name, { value, configurable: true, writable: true })

/** Sets the language of the tests to Chinese. Node has no `navigator`, or one with the language of the machine. */
put('navigator', { language: 'zh-CN' })

/**
 * To save time, test files share loaded modules. Two kinds load them again: files that mock modules, and tests of the app, whose
 * modules keep state. Only tests of the app run in threads, where `isMainThread` is false.
 */
const mocks = readFileSync(expect.getState().testPath ?? '', 'utf8').includes('vi.mock(')
if (mocks || !isMainThread) vi.resetModules()
if (!isMainThread) {
  put('indexedDB', new IDBFactory())
  // Disabled, because test files that run in parallel would receive each other's messages.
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
