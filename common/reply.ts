/** Every answer of the backend, refusals included, except where HTTP itself failed. */
export interface BackendReply<T = unknown> {
  code: number
  message?: string
  data?: T
}

export const ReplyCode = {
  ok: 0,
  refused: 1000,
  /** The call needs a session and came without any token. */
  signInFirst: 1001,
  /** The token that came is unknown, expired or revoked: the app signs out at once. */
  sessionEnded: 1002,
  /** What the person saw is not true any more, such as a price: the page loads anew. */
  changed: 1003,
  /** Nobody signs in to this account for a time: whoever has it can appeal. */
  accountClosed: 1004,
  /** Later, the same may be answered. */
  tooOften: 416,
} as const
