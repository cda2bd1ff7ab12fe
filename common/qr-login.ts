import type { SignInAnswer } from './accounts.ts'

/** A QR code for signing in on another browser. Only that browser gets the `key`, so that a photo of the code is worthless. */
export interface QrTicket {
  ticket: string
  key: string
  /** Milliseconds until the code expires. */
  lasts: number
}

/** waiting: not scanned yet. scanned: waits for the person to confirm on their phone. over: declined or expired. */
export type QrLoginState = { state: 'waiting' | 'scanned' | 'over' } | { state: 'confirmed'; answer: SignInAnswer }

declare module './backend.ts' {
  interface BackendCalls {
    'POST /api/auth/qr/create'(): QrTicket
    'POST /api/auth/qr/poll'(input: { key: string; deviceId: string }): QrLoginState
    /** `loginClientLabel`: system and name of the browser that shows the code. Missing if unknown. */
    'POST /api/auth/qr/scan'(input: { ticket: string }): { ticket: string; loginClient: string; loginClientLabel?: string; clientIp: string }
    /** `confirm: false` declines, and the code expires. */
    'POST /api/auth/qr/confirm'(input: { ticket: string; confirm: boolean }): void
  }
}
