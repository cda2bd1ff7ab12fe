import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import type { App } from '#server/core/app.ts'
import type { OpenCall } from '#server/core/routes.ts'
import { readCookie, setCookie } from './cookies.ts'

type Caller = Pick<OpenCall<never, undefined>, 'app' | 'request' | 'reply'>

const keptFor = 400 * 24 * 3600
const cookieNameFor = (accountId: string) => `device_of_${accountId}`

/**
 * Sets a signed cookie that marks the browser as a known device of the account. It does not sign anybody in. Rate limits use
 * it to tell the owner's devices from those of strangers.
 */
export function rememberDevice<Answer extends { userId: string }>({ app, request, reply }: Caller, answer: Answer): Answer {
  const { userId } = answer
  const device = knownDevice({ app, request }, userId) ?? randomBytes(12).toString('hex')
  setCookie(reply, cookieNameFor(userId), `${device}.${signature(app, userId, device)}`, keptFor)
  return answer
}

export function knownDevice({ app, request }: Pick<Caller, 'app' | 'request'>, accountId: string): string | undefined {
  const [device = '', signed = ''] = readCookie(request, cookieNameFor(accountId))?.split('.') ?? []
  const [given, wanted] = [Buffer.from(signed), Buffer.from(signature(app, accountId, device))]
  return given.length === wanted.length && timingSafeEqual(given, wanted) ? device : undefined
}

const signature = (app: App, accountId: string, device: string) =>
  createHmac('sha256', app.secret)
    .update(JSON.stringify(['device', accountId, device]))
    .digest('base64url')
