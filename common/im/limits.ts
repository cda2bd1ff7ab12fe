import { day, minute } from '../durations.ts'

/** Limits of the chat service, for the server and the app. */
export const imLimits = {
  revokeWithin: 2 * minute,
  pinsInConversation: 100,
  collectionsOfAccount: 1000,
  /** Bytes of a favourite: enough for the longest message with its sender's name. */
  collectionBytes: 128 * 1024,
  textLength: 5000,
  serverExtensionBytes: 32 * 1024,
  /** Bytes of `serverExtension` in a profile or team. The limit is low: each change sends the whole record to many devices. */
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
  /** Bytes of texts and attachments. A page of messages ends early when it reaches this. */
  pageBytes: 1024 * 1024,
  /** Bytes of a request over the socket. A longer one would end the connection, so the app does not send it. */
  frameBytes: 256 * 1024,
} as const
