import { log } from './log.ts'

/**
 * Data of a tapped notification, such as the chat to open. It comes from the service worker (client/app/service-worker.js), or
 * from the URL if the tap has started the app.
 */
export type NotificationTarget = Record<string, string>

interface Shown {
  title: string
  body: string
  icon?: string
  /** A new notification replaces the one with the same tag. */
  tag: string
  silent: boolean
  vibrate: boolean
  target: NotificationTarget
}

export const notificationPermission = (): NotificationPermission | 'unsupported' =>
  'Notification' in globalThis && navigator.serviceWorker ? Notification.permission : 'unsupported'

export async function showNotification({ title, target, vibrate, ...options }: Shown): Promise<void> {
  // Browsers refuse notifications that are silent but vibrate.
  const shown = { ...options, data: target, renotify: true, ...(vibrate && !options.silent ? { vibrate: [180] } : {}) }
  await (await navigator.serviceWorker.ready).showNotification(title, shown)
}

/** Closes the notifications with this tag, or all. */
export async function closeNotifications(tag?: string): Promise<void> {
  if (notificationPermission() !== 'granted') return
  for (const notification of await (await navigator.serviceWorker.ready).getNotifications({ tag })) notification.close()
}

/** Stores the style for the service worker, which shows notifications while the app is closed. */
export async function keepAlertStyle(style: { ring: boolean; vibrate: boolean }): Promise<void> {
  await (await globalThis.caches?.open('alert-style'))?.put('/alert-style', new Response(JSON.stringify(style)))
}

interface PushSubscriptionKeys {
  endpoint: string
  p256dh: string
  auth: string
}

/**
 * Subscribes the browser to push notifications. Returns `undefined` if it does not support them, or if its push service is
 * unreachable.
 */
export async function subscribeToPush(key: string): Promise<PushSubscriptionKeys | undefined> {
  const { pushManager } = await navigator.serviceWorker.ready
  const subscribe = () => pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: key })
  try {
    // If subscribing fails, ends the old subscription, which may belong to another server, and tries again.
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

/** Calls the listener for each tapped notification, including the one that has started the app. */
export function onNotificationTap(listener: (target: NotificationTarget) => void): void {
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (data?.type === 'notificationTap') listener(data.target ?? {})
  })
  const { searchParams } = new URL(location.href)
  if (!searchParams.has('sessionId')) return
  history.replaceState(history.state, '', location.pathname)
  listener(Object.fromEntries(searchParams))
}
