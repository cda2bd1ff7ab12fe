import { z } from 'zod'
import type { ModelService } from '#server/core/settings.ts'

/** Throws when the service does not answer as it should; what it says may hold what people wrote, and goes nowhere. */
async function ask({ url, key }: ModelService, path: string, init: Pick<RequestInit, 'body' | 'headers' | 'signal'>): Promise<Response> {
  const authorization = key ? { authorization: `Bearer ${key}` } : undefined
  const response = await fetch(url + path, { ...init, method: 'POST', headers: { ...init.headers, ...authorization }, redirect: 'error' })
  if (response.ok) return response
  await response.body?.cancel()
  throw new Error(`the model answers ${response.status}`)
}

const speechWithin = 60_000
const Transcription = z.object({ text: z.string() })

/** The service tells the kind of recording by the end of its name. */
export async function textOfSpeech(service: ModelService, recording: Uint8Array<ArrayBuffer>, name: string): Promise<string> {
  const form = new FormData()
  form.append('file', new Blob([recording]), name)
  form.append('model', service.model)
  const response = await ask(service, '/audio/transcriptions', { body: form, signal: AbortSignal.timeout(speechWithin) })
  return Transcription.parse(await response.json()).text.trim()
}
