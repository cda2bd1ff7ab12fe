import { isMainThread } from 'node:worker_threads'
import 'fake-indexeddb/auto'
import { afterAll, vi } from 'vitest'

/** Node has no phone around it, or one that speaks the machine's language. */
Object.defineProperty(globalThis, 'navigator', { value: { language: 'zh-CN' }, configurable: true, writable: true })
/** Test files that share a process would hear each other as the tabs of a browser do. */
if (!isMainThread) Object.defineProperty(globalThis, 'BroadcastChannel', { value: undefined, configurable: true, writable: true })

/** On a busy machine a second is nothing: only what never comes takes this long. */
const { waitFor } = vi
vi.waitFor = (callback, options = 20_000) => waitFor(callback, options)

/** Test files may share what they have loaded, but nothing that they have put in its place. */
afterAll(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})
