import type { SignInAnswer } from './accounts.ts'

/** A browser that shows a code, for somebody to sign in there with their phone. The key stays with it: who only sees the code gets nothing. */
export interface QrTicket {
  ticket: string
  key: string
  /** For so many milliseconds the code can be scanned. */
  lasts: number
}

/** waiting: nobody has scanned it yet. scanned: somebody has it on their phone. over: it was refused, or took too long. */
export type QrLoginState = { state: 'waiting' | 'scanned' | 'over' } | { state: 'confirmed'; answer: SignInAnswer }

declare module './backend.ts' {
  interface BackendCalls {
    'POST /api/auth/qr/create'(): QrTicket
    'POST /api/auth/qr/poll'(input: { key: string; deviceId: string }): QrLoginState
    /** `loginClientLabel` names the browser that would be signed in; some cannot be named. */
    'POST /api/auth/qr/scan'(input: { ticket: string }): { ticket: string; loginClient: string; loginClientLabel?: string; clientIp: string }
    /** False: nobody is signed in by it any more. */
    'POST /api/auth/qr/confirm'(input: { ticket: string; confirm: boolean }): void
  }
}
