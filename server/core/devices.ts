import type { ImEvent, ImEventFrame, ImEvents } from '#common/im/operations.ts'
import type { Session } from './sessions.ts'

/** A connected and signed-in device. */
export interface Device {
  readonly session: Session
  /** The chat that is being looked at: it gathers no unread count. */
  openChat?: string
  /** The app is out of sight there: what is new has to be pushed. */
  isHidden?: boolean
  send(frame: string): void
  close(): void
}

/** The only way to a connected device. */
export class Devices {
  private readonly byAccount = new Map<string, Set<Device>>()
  private readonly listeners: ((accountId: string) => void)[] = []

  /** Told when an account's first device has come or its last one has gone. */
  onAccountChange(listener: (accountId: string) => void): void {
    this.listeners.push(listener)
  }

  of(accountId: string): ReadonlySet<Device> {
    return this.byAccount.get(accountId) ?? none
  }

  isOnline(accountId: string): boolean {
    return this.byAccount.has(accountId)
  }

  add(device: Device): void {
    const { accountId } = device.session
    const devices = this.byAccount.get(accountId)
    if (devices) {
      devices.add(device)
      return
    }
    this.byAccount.set(accountId, new Set([device]))
    this.changed(accountId)
  }

  remove(device: Device): void {
    const { accountId } = device.session
    const devices = this.byAccount.get(accountId)
    if (!devices?.delete(device) || devices.size > 0) return
    this.byAccount.delete(accountId)
    this.changed(accountId)
  }

  /** Tells the devices why, then closes them; their sessions end elsewhere. */
  displace(accountId: string, which: (session: Session) => boolean, reason: string): void {
    const frame = JSON.stringify({ event: 'onKickedOffline', data: { reason } } satisfies ImEventFrame)
    for (const device of [...this.of(accountId)]) {
      if (!which(device.session)) continue
      device.send(frame)
      device.close()
      this.remove(device)
    }
  }

  /** For what only matters now, like typing: a device that is away never hears of it. */
  sendLive<Event extends ImEvent>(accountId: string, event: Event, data: ImEvents[Event]): void {
    const devices = this.of(accountId)
    if (devices.size === 0) return
    const frame = JSON.stringify({ event, data } satisfies ImEventFrame)
    for (const device of devices) device.send(frame)
  }

  private changed(accountId: string): void {
    for (const listener of this.listeners) listener(accountId)
  }
}

const none: ReadonlySet<Device> = new Set()
