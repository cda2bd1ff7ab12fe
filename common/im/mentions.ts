import { readJsonRecord, readRecord } from '../lenient.ts'
import { ALL_MEMBERS } from './ids.ts'
import { type SentMessage, TEAM } from './records.ts'

/** The accounts that a stored message names, and `ALL_MEMBERS` when it names everybody. */
export function namedIn({ serverExtension }: Pick<SentMessage, 'serverExtension'>): string[] {
  return serverExtension?.includes('yxAitMsg') ? Object.keys(readRecord(readJsonRecord(serverExtension).yxAitMsg)) : []
}

/** In teams only: nobody gets through to who has muted them by naming whom they write to. */
export function names(message: SentMessage, accountId: string): boolean {
  const { conversationType, senderId } = message
  return conversationType === TEAM && senderId !== accountId && namedIn(message).some(named => named === accountId || named === ALL_MEMBERS)
}
