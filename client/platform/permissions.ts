import { notificationPermission } from './notifications.ts'

export type Permission = 'camera' | 'microphone' | 'storage' | 'photos' | 'notifications' | 'contacts'

/** askable: the browser will ask the person. blocked: it no longer does. missing: this browser has no such thing. */
export type PermissionStatus = 'granted' | 'askable' | 'blocked' | 'missing'

const statuses = { granted: 'granted', denied: 'blocked', prompt: 'askable', default: 'askable', unsupported: 'missing' } as const

export async function permissionStatus(permission: Permission): Promise<PermissionStatus> {
  if (permission === 'contacts') return 'missing'
  // The person picks what the app gets to see, each time.
  if (permission === 'storage' || permission === 'photos') return 'granted'
  if (permission === 'notifications') return statuses[notificationPermission()]
  // Browsers give them to HTTPS pages only.
  if (!navigator.mediaDevices) return 'missing'
  const known = await navigator.permissions?.query({ name: permission }).catch(() => undefined)
  return statuses[known?.state ?? 'prompt']
}
