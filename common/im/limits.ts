import { day, minute } from '../durations.ts'

/** What both sides of the chat service agree on. */
export const imLimits = {
  revokeWithin: 2 * minute,
  pinsInConversation: 100,
  collectionsOfAccount: 1000,
  /** The longest message fits, and the names beside it. */
  collectionBytes: 128 * 1024,
  textLength: 5000,
  serverExtensionBytes: 32 * 1024,
  /** Of a person or a team: all who know them are sent the whole record with every change. */
  recordExtensionBytes: 2 * 1024,
  messagesEachMinute: 300,
  newTeamMembers: 200,
  requestsExpireAfter: 7 * day,
  eventLogKept: 7 * day,
  pingEvery: 25_000,
  offlineAfter: 60_000,
  replyWithin: 15_000,
  sendGivenUpAfter: 30_000,
  page: 100,
  /** An answer with messages also ends once their texts and attachments are so long. */
  pageBytes: 1024 * 1024,
  /** Of a request over the socket. */
  frameBytes: 256 * 1024,
} as const
