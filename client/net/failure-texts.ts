import { refusals } from '#common/refusals.ts'
import type { Text } from '#common/text.ts'
import { hasNetwork } from '#platform/network.ts'

/** Explains why there was no response. */
export function transportMessage(error: unknown): Text {
  const name = error instanceof DOMException ? error.name : ''
  if (name === 'TimeoutError') return ['网络连接等待超时', 'The network is too slow']
  if (name === 'AbortError') return ['请求被取消', 'The request was cancelled']
  if (!(error instanceof TypeError)) return ['未知的问题', 'Something went wrong']
  return hasNetwork() ? ['网络连不上，请检查网络设置', 'No connection. Please check your network.'] : refusals.noNetwork
}

/** Explains an HTTP error. */
export function statusMessage(status: number): Text {
  if (status === 401) return refusals.sessionEnded
  if (status === 403) return ['没有访问权限', 'You may not see this']
  if (status === 404) return ['请求的内容不存在', 'This does not exist any more']
  return status < 500 ? [`请求没成功: ${status}`, `That did not work: ${status}`] : refusals.serverFailed
}
