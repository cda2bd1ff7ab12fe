import { ImClient } from './client.ts'
import { openDatabase } from './store/open-database.ts'
import type { Im } from './types.ts'

const client = new ImClient({
  address: () => `${location.origin.replace(/^http/, 'ws')}/im`,
  WebSocket: globalThis.WebSocket,
  openDatabase,
  upload: async (file, options) => (await import('#net/uploads.ts')).uploadFile(file, options),
})

if (typeof document !== 'undefined') {
  const wake = () => document.visibilityState === 'visible' && client.wake()
  window.addEventListener('online', wake)
  window.addEventListener('pageshow', wake)
  document.addEventListener('visibilitychange', wake)
}

export const im: Im = client
