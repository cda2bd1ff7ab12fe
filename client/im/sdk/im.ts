import { ImClient } from './client.ts'
import { openDatabase } from './store/open-database.ts'
import type { Im } from './types.ts'

export const im: Im = new ImClient({
  address: () => `${location.origin.replace(/^http/, 'ws')}/im`,
  WebSocket: globalThis.WebSocket,
  openDatabase,
  upload: async (file, options) => (await import('#net/uploads.ts')).uploadForChat(file, options),
  onWake(wake) {
    window.addEventListener('online', wake)
    window.addEventListener('offline', wake)
    window.addEventListener('pageshow', wake)
    document.addEventListener('visibilitychange', wake)
  },
})
