/**
 * Keeps the files that the app is made of, so that it opens at once and without a network,
 * shows what is new while the app is closed, and brings it back when a notification is tapped. Asks the server for nothing else:
 * calls, uploads and the chat socket pass by.
 */

/** Written in by the build, so that every new build brings a new worker. */
const files = []
const build = 'build'

const kept = `tovrel ${build}`
/** A network that answers later than this does not hold up the start. */
const patience = 30

self.addEventListener('install', event => {
  // Browsers that know routes do not wait until this worker has woken up.
  event.addRoutes?.([
    { condition: { urlPattern: { pathname: '/assets/*' } }, source: 'cache' },
    { condition: { urlPattern: { pathname: '/' } }, source: 'race-network-and-fetch-handler' },
  ])
  event.waitUntil(caches.open(kept).then(async cache => cache.addAll(files).then(() => self.skipWaiting())))
})

self.addEventListener('activate', event => {
  event.waitUntil(forgetOldBuilds().then(() => self.clients.claim()))
})

self.addEventListener('fetch', event => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (request.method !== 'GET' || origin !== location.origin) return
  if (pathname === '/') event.respondWith(newestPage(request))
  else if (files.includes(pathname) || pathname.startsWith('/assets/')) event.respondWith(keptFile(request))
})

self.addEventListener('push', event => {
  event.waitUntil(showPushed(event.data.json()))
})

/** Who writes line after line rings once. */
const quietFor = 10_000

/** A call may lie in a pocket. */
const ringing = { requireInteraction: true, vibrate: Array(30).fill([800, 600]).flat() }

/** Written by the server, see `Notice` in server/push/devices.ts. */
async function showPushed({ title, body, tag, target, unread, call }) {
  self.navigator.setAppBadge?.(unread)
  const [before] = await self.registration.getNotifications({ tag })
  const renotify = !before || Date.now() - before.timestamp > quietFor
  const shown = { body, tag, data: target, icon: '/icon-192.png' }
  if (call === 'over') {
    // Browsers want to see something for everything that is pushed.
    await self.registration.showNotification(title, { ...shown, silent: true })
    for (const notification of await self.registration.getNotifications({ tag })) notification.close()
  } else await self.registration.showNotification(title, { ...shown, renotify, ...(call ? ringing : await alertStyle()) })
}

/** As the person has chosen on this device, see `keepAlertStyle` in client/platform/notifications.ts. */
async function alertStyle() {
  const { ring = true, vibrate = true } = (await (await caches.match('/alert-style'))?.json()) ?? {}
  if (!ring) return { silent: true }
  return vibrate ? {} : { vibrate: [] }
}

self.addEventListener('notificationclick', event => {
  event.notification.close()
  event.waitUntil(openTarget(event.notification.data ?? {}))
})

/** Tells the app that is open, or starts it with what was tapped in its address. */
async function openTarget(target) {
  const [page] = await self.clients.matchAll({ type: 'window' })
  if (!page) return self.clients.openWindow(`/?${new URLSearchParams(target)}`)
  page.postMessage({ type: 'notificationTap', target })
  return page.focus()
}

/** The build before this one stays: a tab that was open meanwhile still runs it. */
async function forgetOldBuilds() {
  const others = (await caches.keys()).filter(name => name.startsWith('tovrel ') && name !== kept)
  await Promise.all(others.slice(0, -1).map(name => caches.delete(name)))
}

/** The server's page names the files of its newest build; the kept one is for when it does not answer at once. */
async function newestPage(request) {
  const page = await (await caches.open(kept)).match('/')
  if (!page) return fetch(request)
  const newest = fetch(request).then(response => (response.ok ? response : page))
  return Promise.race([newest.catch(() => page), new Promise(resolve => setTimeout(resolve, patience, page))])
}

/** Their names change with their content. */
async function keptFile(request) {
  const found = await caches.match(request)
  if (found) return found
  const response = await fetch(request)
  if (response.ok) await (await caches.open(kept)).put(request, response.clone())
  return response
}
