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
  const shown = { ...options, data: target, renotify: true, ...(vibrate ? { vibrate: [180] } : {}) }
  await (await navigator.serviceWorker.ready).showNotification(title, shown)
}

export async function closeNotification(tag: string): Promise<void> {
  for (const notification of await (await navigator.serviceWorker.ready).getNotifications({ tag })) notification.close()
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
