import { logError } from './log.ts'

/** What a tapped notification leads to; it arrives from the service worker, or in the address that started the app. */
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

let worker: Promise<ServiceWorkerRegistration | undefined> | undefined

/** The worker shows notifications and brings the app back when one is tapped. Pages without HTTPS have none. */
function registration(): Promise<ServiceWorkerRegistration | undefined> {
  worker ??= (navigator.serviceWorker?.register('/service-worker.js') ?? Promise.resolve(undefined)).catch(error => {
    logError('[Notifications] no service worker', error)
    return undefined
  })
  return worker
}

export const notificationPermission = (): NotificationPermission | 'unsupported' =>
  'Notification' in globalThis && navigator.serviceWorker ? Notification.permission : 'unsupported'

export async function showNotification({ title, target, vibrate, ...options }: Shown): Promise<void> {
  if (notificationPermission() !== 'granted') return
  const shown = { ...options, data: target, renotify: true, ...(vibrate ? { vibrate: [180] } : {}) }
  await (await registration())?.showNotification(title, shown)
}

export async function closeNotification(tag: string): Promise<void> {
  for (const notification of (await (await registration())?.getNotifications({ tag })) ?? []) notification.close()
}

/** Also hands over the tap that started the app. */
export function onNotificationTap(listener: (target: NotificationTarget) => void): void {
  void registration()
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (data?.type === 'notificationTap') listener(data.target ?? {})
  })
  const { searchParams } = new URL(location.href)
  if (!searchParams.has('sessionId')) return
  history.replaceState(history.state, '', location.pathname)
  listener(Object.fromEntries(searchParams))
}
