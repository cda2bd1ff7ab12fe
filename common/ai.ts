/** Of a recording that is written down. */
export const mostBytesOfSpeech = 4 * 1024 * 1024

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Takes a form with a recording, and answers what was said in it. For VIP. */
    'POST /api/upload/voice-to-text'(): string
  }
}
