import { ImClient } from './client.ts'
import { openDatabase } from './store/open-database.ts'
import type { Im } from './types.ts'

declare global {
  interface Window {
    /** Opened by a script in index.html while the app's code is still loading. */
    firstSocket?: WebSocket
  }
}

function openSocket(): WebSocket {
  const first = window.firstSocket
  window.firstSocket = undefined
  const isUsable = first && first.readyState <= WebSocket.OPEN
  return isUsable ? first : new WebSocket(`${location.origin.replace(/^http/, 'ws')}/im`)
}

export const im: Im = new ImClient({
  openSocket,
  openDatabase,
  upload: async (file, options) => (await import('#net/uploads.ts')).uploadForChat(file, options),
  onWake(wake) {
    window.addEventListener('online', wake)
    window.addEventListener('offline', wake)
    window.addEventListener('pageshow', wake)
    document.addEventListener('visibilitychange', wake)
  },
})
