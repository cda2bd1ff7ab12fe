import { z } from 'zod'
import type { ModelService } from '#server/core/settings.ts'

export interface ModelMessage {
  role: 'system' | 'user' | 'assistant'
  content: string
}

type Request = Pick<RequestInit, 'body' | 'headers' | 'signal'>

/** Throws if the service fails. The error leaves out the response body, which may quote what people wrote. */
async function post({ url, key }: ModelService, path: string, request: Request): Promise<Response> {
  const headers = { ...request.headers, ...(key ? { authorization: `Bearer ${key}` } : {}) }
  const response = await fetch(url + path, { ...request, method: 'POST', headers, redirect: 'error' })
  if (response.ok) return response
  await response.body?.cancel()
  throw new Error(`the model answers ${response.status}`)
}

const longestSilence = 60_000
const Piece = z.object({ choices: z.array(z.object({ delta: z.object({ content: z.string().nullish() }) })) })

/** Yields the answer piece by piece. Throws if it breaks off, or if nothing arrives for `longestSilence`. */
export async function* answerOf(
  service: ModelService,
  request: { messages: readonly ModelMessage[]; temperature?: number },
  signal?: AbortSignal,
): AsyncGenerator<string> {
  const controller = new AbortController()
  const silenceTimer = setTimeout(() => controller.abort(new Error('the model is silent')), longestSilence)
  const forwardAbort = () => controller.abort(signal?.reason)
  signal?.addEventListener('abort', forwardAbort)
  try {
    signal?.throwIfAborted()
    const response = await post(service, '/chat/completions', {
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ model: service.model, stream: true, ...request }),
      signal: controller.signal,
    })
    for await (const data of eventsOf(response, controller.signal)) {
      silenceTimer.refresh()
      if (data === '[DONE]') return
      const content = Piece.parse(JSON.parse(data)).choices[0]?.delta.content
      if (content) yield content
    }
  } finally {
    clearTimeout(silenceTimer)
    signal?.removeEventListener('abort', forwardAbort)
  }
}

async function* eventsOf({ body }: Response, signal: AbortSignal): AsyncGenerator<string> {
  const reader = body?.getReader()
  // Stops reading on abort: Node may ignore the signal of a request once its response has begun.
  const cancelResponse = () => reader?.cancel().catch(() => {})
  signal.addEventListener('abort', cancelResponse)
  const decoder = new TextDecoder()
  let rest = ''
  try {
    for (let part = await reader?.read(); part?.value; part = await reader?.read()) {
      const lines = (rest + decoder.decode(part.value, { stream: true })).split('\n')
      rest = lines.pop() ?? ''
      for (const line of lines) if (line.startsWith('data:')) yield line.slice('data:'.length).trim()
    }
    signal.throwIfAborted()
  } finally {
    cancelResponse()
  }
}

const speechTimeout = 60_000
const Transcription = z.object({ text: z.string() })

/** Returns the text of a recording. The extension in `name` tells the service the audio format. */
export async function textOfSpeech(service: ModelService, recording: Uint8Array<ArrayBuffer>, name: string): Promise<string> {
  const form = new FormData()
  form.append('file', new Blob([recording]), name)
  form.append('model', service.model)
  const response = await post(service, '/audio/transcriptions', { body: form, signal: AbortSignal.timeout(speechTimeout) })
  return Transcription.parse(await response.json()).text.trim()
}
