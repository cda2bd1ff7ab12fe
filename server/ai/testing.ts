import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { ModelService } from '#server/core/settings.ts'

/** A request to the simulated model, with functions to respond. */
export interface ModelRequest {
  path: string
  authorization?: string
  body: string
  write(text: string): void
  /** Sends one piece of a streamed answer. */
  say(piece: string): void
  end(status?: number): void
}

/** Starts a simulated language model with the usual API. Tests decide how it responds. */
export async function startModel(answer: (asked: ModelRequest) => void): Promise<{ service: ModelService; stop(): void }> {
  const http = createServer(async (request, response) => {
    const parts: Buffer[] = []
    for await (const part of request) parts.push(part)
    answer({
      path: request.url ?? '',
      authorization: request.headers.authorization,
      body: Buffer.concat(parts).toString(),
      write: text => void response.write(text),
      say: content => void response.write(`data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n\n`),
      end: (status = 200) => void (response.headersSent ? response.end() : response.writeHead(status).end()),
    })
  })
  await new Promise<void>(resolve => http.listen(0, '127.0.0.1', resolve))
  const { port } = http.address() as AddressInfo
  return {
    service: { url: `http://127.0.0.1:${port}/v1`, key: 'secret', model: 'small' },
    stop: () => {
      http.close()
      http.closeAllConnections()
    },
  }
}
