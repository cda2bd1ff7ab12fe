import { log } from './log.ts'

/**
 * What a tapped notification leads to. It arrives from the service worker (client/app/service-worker.js),
 * or in the address that started the app.
 */
export type NotificationTarget = Record<string, string>

interface Shown {
  title: string
  body: string
  icon?: string
  /** A newer one with the same tag takes the place of the older. */
  tag: string
  silent: boolean
  vibrate: boolean
  target: NotificationTarget
}

export const notificationPermission = (): NotificationPermission | 'unsupported' =>
  'Notification' in globalThis && navigator.serviceWorker ? Notification.permission : 'unsupported'

export async function showNotification({ title, target, vibrate, ...options }: Shown): Promise<void> {
  // Browsers refuse those that are silent and vibrate.
  const shown = { ...options, data: target, renotify: true, ...(vibrate && !options.silent ? { vibrate: [180] } : {}) }
  await (await navigator.serviceWorker.ready).showNotification(title, shown)
}

/** Those with the tag, or all. */
export async function closeNotifications(tag?: string): Promise<void> {
  if (notificationPermission() !== 'granted') return
  for (const notification of await (await navigator.serviceWorker.ready).getNotifications({ tag })) notification.close()
}

/** For what is pushed while the app is closed. */
export async function keepAlertStyle(style: { ring: boolean; vibrate: boolean }): Promise<void> {
  await (await globalThis.caches?.open('alert-style'))?.put('/alert-style', Response.json(style))
}

interface PushSubscriptionKeys {
  endpoint: string
  p256dh: string
  auth: string
}

/** How the server reaches this browser while the app is closed; none where the browser has no such way, or its maker cannot be reached. */
export async function subscribeToPush(key: string): Promise<PushSubscriptionKeys | undefined> {
  const { pushManager } = await navigator.serviceWorker.ready
  const subscribe = () => pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: key })
  try {
    // An older one may be tied to another server.
    const subscription = await subscribe().catch(() => endPush().then(subscribe))
    const { endpoint, keys } = subscription.toJSON()
    return endpoint && keys?.p256dh && keys.auth ? { endpoint, p256dh: keys.p256dh, auth: keys.auth } : undefined
  } catch (error) {
    log(`[Push] ${error}`)
    return undefined
  }
}

export async function endPush(): Promise<void> {
  const { pushManager } = await navigator.serviceWorker.ready
  await (await pushManager.getSubscription())?.unsubscribe()
}

/** Also hands over the tap that started the app. */
export function onNotificationTap(listener: (target: NotificationTarget) => void): void {
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (data?.type === 'notificationTap') listener(data.target ?? {})
  })
  const { searchParams } = new URL(location.href)
  if (!searchParams.has('sessionId')) return
  history.replaceState(history.state, '', location.pathname)
  listener(Object.fromEntries(searchParams))
}
