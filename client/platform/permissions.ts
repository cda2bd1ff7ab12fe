import { notificationPermission } from './notifications.ts'

export type Permission = 'camera' | 'microphone' | 'storage' | 'photos' | 'notifications' | 'contacts'

/**
 * askable: the browser will ask the person. blocked: the person has refused, and the browser no longer asks. missing: the
 * browser does not support it.
 */
export type PermissionStatus = 'granted' | 'askable' | 'blocked' | 'missing'

const statuses = { granted: 'granted', denied: 'blocked', prompt: 'askable', default: 'askable', unsupported: 'missing' } as const

export async function permissionStatus(permission: Permission): Promise<PermissionStatus> {
  if (permission === 'contacts') return 'missing'
  // Always allowed: the person chooses each time which files the app gets.
  if (permission === 'storage' || permission === 'photos') return 'granted'
  if (permission === 'notifications') return statuses[notificationPermission()]
  // Browsers allow camera and microphone only with HTTPS.
  if (!navigator.mediaDevices) return 'missing'
  const known = await navigator.permissions?.query({ name: permission }).catch(() => undefined)
  return statuses[known?.state ?? 'prompt']
}
