import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import staticFiles from '@fastify/static'
import type { FastifyInstance } from 'fastify'

export async function serveClient(http: FastifyInstance, root: string): Promise<void> {
  const policy = policyFor(readFileSync(join(root, 'index.html'), 'utf8'))
  await http.register(staticFiles, {
    root,
    preCompressed: true,
    setHeaders(reply, path) {
      // Names in assets/ change with their content; all else is asked for again.
      reply.header('cache-control', path.includes('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache')
      reply.header('content-security-policy', policy)
    },
  })
}

/**
 * Whatever comes to stand in the app, it runs no other scripts, nor does it tell another server who reads it. HTML from the
 * operator, in a frame of its own, keeps to the same.
 */
function policyFor(page: string): string {
  const scripts = [...page.matchAll(/<script>(.*?)<\/script>/gs)].map(
    ([, script = '']) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`,
  )
  return [
    "default-src 'self' blob: data:",
    // Reading QR codes takes WebAssembly on many phones.
    `script-src 'self' 'wasm-unsafe-eval' ${scripts.join(' ')}`,
    "style-src 'self' 'unsafe-inline'",
    // Older browsers do not count the chat socket as our own.
    "connect-src 'self' blob: data: ws: wss:",
    // What a page shows of other websites is theirs alone.
    'frame-src https:',
    "object-src 'none'",
    "base-uri 'none'",
    "frame-ancestors 'none'",
  ].join('; ')
}
