import { readRecord, readText } from '#common/lenient.ts'
import { backendGet, backendPost } from '#net/backend.ts'

/** Eight and more digits may be a phone number. */
export const lookupSearchType = (keyword: string) => (/^\d{8,}$/.test(keyword.trim()) ? 'phone' : 'account')

/** The account that the keyword names; everything else about it is in `people`. */
export function getUserLookup(keyword: string, signal?: AbortSignal) {
  return backendGet('/api/friend/user-lookup', {
    query: { keyword: keyword.trim(), searchType: lookupSearchType(keyword) },
    signal,
    parse: data => readText(readRecord(data).imAccountId),
  })
}

export const postFriendAdd = (targetAccount: string, message: string) =>
  backendPost('/api/friend/add', { body: { targetAccount, source: 'card', message } })
export const postFriendAccept = (friendAccountId: string) => backendPost('/api/friend/accept', { body: { friendAccountId } })
export const postFriendDelete = (friendAccountId: string) => backendPost('/api/friend/delete', { body: { friendAccountId, deleteAlias: true } })
