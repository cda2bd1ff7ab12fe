import type { FastifyInstance, FastifyRequest, HTTPMethods } from 'fastify'
import type { ZodType, z } from 'zod'
import { type BackendReply, ReplyCode } from '#common/reply.ts'
import type { App } from './app.ts'
import type { Database } from './database.ts'
import { Refusal, refuse } from './refusal.ts'
import { findSession, needsRenewal, renewSession, type Session } from './sessions.ts'

interface Inputs {
  body?: ZodType
  query?: ZodType
}
type Read<Schema> = Schema extends ZodType ? z.infer<Schema> : undefined

export interface Call<Input extends Inputs> {
  app: App
  db: Database
  /** The signed-in account. */
  account: string
  session: Session
  params: Record<string, string>
  body: Read<Input['body']>
  query: Read<Input['query']>
  /** Address of the caller, for limits. */
  address: string
  /** For what is no JSON, such as a form with a file. */
  request: FastifyRequest
}
/** A call that needs no sign-in: a session is there when a good token came along. */
export type OpenCall<Input extends Inputs> = Omit<Call<Input>, 'account' | 'session'> & { session?: Session }

type Method = <const Input extends Inputs>(path: string, input: Input, handler: (call: Call<Input>) => Promise<unknown>) => void
type OpenMethod = <const Input extends Inputs>(path: string, input: Input, handler: (call: OpenCall<Input>) => Promise<unknown>) => void

/** Declares endpoints: input is checked, what the handler returns becomes `data`, a refusal its message. */
export interface Routes {
  get: Method
  post: Method
  put: Method
  delete: Method
  /** Callable without a session. */
  open: { get: OpenMethod; post: OpenMethod }
}

export function createRoutes(app: App, http: FastifyInstance): Routes {
  const declare =
    (method: HTTPMethods, open: boolean) =>
    (path: string, input: Inputs, handler: (call: never) => Promise<unknown>): void => {
      http.route({
        method,
        url: path,
        handler: request =>
          answer(async () => {
            const session = await sessionOf(app, request, open)
            if (session) app.limits.takeRequest(session.accountId)
            return handler({
              app,
              db: app.db,
              session,
              account: session?.accountId,
              params: request.params,
              body: input.body && read(input.body, request.body),
              query: input.query && read(input.query, request.query),
              address: request.ip,
              request,
            } as never)
          }),
      })
    }
  return {
    get: declare('GET', false),
    post: declare('POST', false),
    put: declare('PUT', false),
    delete: declare('DELETE', false),
    open: { get: declare('GET', true), post: declare('POST', true) },
  }
}

async function answer(work: () => Promise<unknown>): Promise<BackendReply> {
  try {
    const data = await work()
    return data === undefined ? { code: ReplyCode.ok } : { code: ReplyCode.ok, data }
  } catch (error) {
    if (error instanceof Refusal) return { code: error.code, message: error.message }
    throw error
  }
}

/** Schemas say in Chinese what is wrong where a person can do something about it. */
export function read<Schema extends ZodType>(schema: Schema, value: unknown, code?: number): z.infer<Schema> {
  const result = schema.safeParse(value ?? {})
  if (result.success) return result.data
  const { message = '', path = [] } = result.error.issues[0] ?? {}
  return refuse(/\p{Script=Han}/u.test(message) ? message : `参数错误: ${path.join('.')}`, code)
}

async function sessionOf(app: App, request: FastifyRequest, open: boolean): Promise<Session | undefined> {
  const token = /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1]
  if (!token) return open ? undefined : refuse('请先登录', ReplyCode.signInFirst)
  const now = app.clock.now()
  const session = await findSession(app.db.read, token, now)
  if (!session) return open ? undefined : refuse('登录状态已过期，请重新登录', ReplyCode.sessionEnded)
  if (needsRenewal(session, now)) await app.db.write(tx => renewSession(tx, session.id))
  return session
}
