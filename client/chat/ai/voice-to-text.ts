import { ask, type BackendResult } from '#net/backend.ts'

/** The service itself takes up to a minute. */
const patience = 90_000

/** What was said in a recording, "" when nothing was. Every refusal has a message to show. */
export function voiceToText(recording: Blob): Promise<BackendResult<string>> {
  const form = new FormData()
  form.append('file', recording, `speech.${/mp4/.test(recording.type) ? 'm4a' : 'webm'}`)
  return ask('POST /api/upload/voice-to-text', {}, { form, timeLimit: patience })
}
