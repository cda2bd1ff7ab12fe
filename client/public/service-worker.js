self.addEventListener('install', () => self.skipWaiting())
self.addEventListener('activate', event => event.waitUntil(self.clients.claim()))

self.addEventListener('notificationclick', event => {
  event.notification.close()
  event.waitUntil(open(event.notification.data ?? {}))
})

/** Tells the app that is open, or starts it with what was tapped in its address. */
async function open(target) {
  const [page] = await self.clients.matchAll({ type: 'window' })
  if (!page) return self.clients.openWindow(`/?${new URLSearchParams(target)}`)
  page.postMessage({ type: 'notificationTap', target })
  return page.focus()
}
