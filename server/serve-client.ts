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
      // Files in assets/ have a hash of their content in the name. Browsers check all others for changes.
      reply.header('cache-control', path.includes('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache')
      reply.header('content-security-policy', policy)
    },
  })
}

/**
 * Returns the content security policy, which prevents foreign scripts and requests to other servers. It also applies to the
 * operator's HTML, which the app shows in a frame.
 */
function policyFor(page: string): string {
  const scripts = [...page.matchAll(/<script>(.*?)<\/script>/gs)].map(
    ([, script = '']) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`,
  )
  return [
    "default-src 'self' blob: data:",
    // Many phones need WebAssembly to read QR codes.
    `script-src 'self' 'wasm-unsafe-eval' ${scripts.join(' ')}`,
    "style-src 'self' 'unsafe-inline'",
    // In older browsers, 'self' does not include the chat socket.
    "connect-src 'self' blob: data: ws: wss:",
    // The app shows other websites in frames. These websites have no access to the app.
    'frame-src https:',
    "object-src 'none'",
    "base-uri 'none'",
    "frame-ancestors 'none'",
  ].join('; ')
}
