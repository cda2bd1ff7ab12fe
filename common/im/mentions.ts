import { readJsonRecord, readRecord } from '../lenient.ts'
import { ALL_MEMBERS } from './ids.ts'
import { type SentMessage, TEAM } from './records.ts'

/** Returns the mentioned accounts, with `ALL_MEMBERS` if the message mentions everybody. */
export function mentionsIn({ serverExtension }: Pick<SentMessage, 'serverExtension'>): string[] {
  return serverExtension?.includes('yxAitMsg') ? Object.keys(readRecord(readJsonRecord(serverExtension).yxAitMsg)) : []
}

/**
 * Returns whether the message mentions the account. Always false in a chat of two people: a mention notifies the receiver even
 * if the chat is muted, so the sender could always get around the muting.
 */
export function mentionsAccount(message: SentMessage, accountId: string): boolean {
  const { conversationType, senderId } = message
  return conversationType === TEAM && senderId !== accountId && mentionsIn(message).some(named => named === accountId || named === ALL_MEMBERS)
}
