import { ReplyCode } from '#common/reply.ts'
import { log } from '#platform/log.ts'
import { stored } from '#platform/storage.ts'
import { translate } from '#ui/translate.ts'
import { maskSecrets } from './mask-secrets.ts'

/** What every request answers: nothing is thrown for a refusal or a failed network, and `message` is fit to show. */
export interface BackendResult<Data = unknown> {
  /** 0 is success, -1 a failure on this side. */
  code: number
  message?: string
  data?: Data
}

interface RequestOptions<Data> {
  query?: Record<string, string | number | undefined>
  body?: unknown
  /** Makes the record out of whatever arrived as `data`. */
  parse?: (data: unknown) => Data
  /** Usually the page's: a closed page wants no answer. */
  signal?: AbortSignal
  /** 15 seconds unless said otherwise. */
  timeLimit?: number
}

let sessionToken: string | undefined
let onSessionEnd: (() => void) | undefined

/** Reads the stored session; called once, before anything else asks the backend. */
export function setUpBackendClient(): void {
  sessionToken = stored.text('auth_token')
  log(`[HttpClient] 初始化完毕, token=${sessionToken === undefined ? 'null' : `${sessionToken.length}个字符`}`)
}

export function setSessionToken(token: string | undefined): void {
  sessionToken = token
  if (token === undefined) stored.remove('auth_token')
  else stored.setText('auth_token', token)
}

/** Called once when the backend says that the session has ended. */
export function setSignOutCallback(callback: (() => void) | undefined): void {
  onSessionEnd = callback
}

/** Joins ids into a path, escaped: `` path`/api/users/${id}` ``. */
export function path(texts: TemplateStringsArray, ...ids: (string | number)[]): string {
  return texts.reduce((whole, text, index) => whole + encodeURIComponent(ids[index - 1] ?? '') + text)
}

export const backendGet = <Data = unknown>(address: string, options?: RequestOptions<Data>) => request('GET', address, options)
export const backendPost = <Data = unknown>(address: string, options?: RequestOptions<Data>) => request('POST', address, options)
export const backendPut = <Data = unknown>(address: string, options?: RequestOptions<Data>) => request('PUT', address, options)
export const backendDelete = <Data = unknown>(address: string, options?: RequestOptions<Data>) => request('DELETE', address, options)

/** The data of a good answer; anything else is thrown with the message to show. For lists and pages that catch. */
export async function dataOf<Data>(result: Promise<BackendResult<Data>>): Promise<Data> {
  const { code, message, data } = await result
  if (code !== ReplyCode.ok) throw new Error(message ?? translate('数据操作失败'))
  return data as Data
}

async function request<Data>(method: string, address: string, options: RequestOptions<Data> = {}): Promise<BackendResult<Data>> {
  const { query = {}, body, parse } = options
  const token = sessionToken
  const search = new URLSearchParams(Object.entries(query).flatMap(([key, value]) => (value === undefined ? [] : [[key, String(value)]])))
  const url = search.size > 0 ? `${address}?${search}` : address
  const isForm = body instanceof FormData
  const started = Date.now()
  const { signal, stopClock } = limitTime(options)
  let response: Response
  let text: string
  try {
    response = await fetch(url, {
      method,
      headers: {
        accept: 'application/json',
        ...(body === undefined || isForm ? {} : { 'content-type': 'application/json' }),
        ...(token ? { authorization: `Bearer ${token}` } : {}),
      },
      body: body === undefined || isForm ? body : JSON.stringify(body),
      signal,
    })
    text = await response.text()
  } catch (error) {
    log(`[HttpClient] ${method} ${address} ${error}`)
    return failure(transportMessage(error))
  } finally {
    stopClock()
  }
  const reply = readJson(text)
  log(`[HttpClient] ${method} ${address} ${response.status} ${Date.now() - started}ms`, maskSecrets({ body: isForm ? 'form' : body, reply }))
  if (!response.ok) {
    if (response.status === 401 && token === sessionToken) setSessionToken(undefined)
    return failure(statusMessage(response.status))
  }
  return readReply(reply, token, parse)
}

/** One signal for the page and the clock; phones a few years old cannot join signals themselves. */
function limitTime({ signal, timeLimit = 15_000 }: Pick<RequestOptions<unknown>, 'signal' | 'timeLimit'>) {
  const abort = new AbortController()
  const follow = () => abort.abort()
  const timer = setTimeout(() => abort.abort(new DOMException('', 'TimeoutError')), timeLimit)
  if (signal?.aborted) follow()
  signal?.addEventListener('abort', follow)
  const stopClock = () => {
    clearTimeout(timer)
    signal?.removeEventListener('abort', follow)
  }
  return { signal: abort.signal, stopClock }
}

const failure = (message: string) => ({ code: -1, message: translate(message) })

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function readReply<Data>(reply: unknown, token: string | undefined, parse?: (data: unknown) => Data): BackendResult<Data> {
  if (typeof reply !== 'object' || reply === null || Array.isArray(reply)) return failure('响应格式不对')
  const { code = -1, message, data } = reply as BackendResult
  // A late answer to an earlier session says nothing about this one. One that has lost its token never gets it back.
  if ((code === ReplyCode.sessionEnded || code === ReplyCode.signInFirst) && token === sessionToken) {
    log(`[HttpClient] 收到 ${code}(token 失效)，触发退出登录`)
    setSessionToken(undefined)
    const signOut = onSessionEnd
    onSessionEnd = undefined
    signOut?.()
  }
  return {
    code,
    message: message && translate(message),
    data: data === undefined || data === null ? undefined : parse ? parse(data) : (data as Data),
  }
}

function transportMessage(error: unknown): string {
  const name = error instanceof DOMException ? error.name : ''
  if (name === 'TimeoutError') return '网络连接等待超时'
  if (name === 'AbortError') return '请求被取消'
  return error instanceof TypeError ? '网络连不上，请检查网络设置' : '未知的问题'
}

function statusMessage(status: number): string {
  if (status === 401) return '登录状态已过期，请重新登录'
  if (status === 403) return '没有访问权限'
  if (status === 404) return '请求的内容不存在'
  return status < 500 ? `请求没成功: ${status}` : '服务器出错了'
}
