/** Body of every HTTP response, also for refused calls. */
export interface BackendReply<T = unknown> {
  code: number
  message?: string
  data?: T
}

export const ReplyCode = {
  ok: 0,
  refused: 1000,
  /** The call needs a session, and the request has no token. */
  signInFirst: 1001,
  /** The token is unknown, expired or revoked. The app signs out. */
  sessionEnded: 1002,
  /** The page shows something that has changed, such as a price. The app loads it again. */
  changed: 1003,
  /** The account is banned or frozen. The person can appeal. */
  accountClosed: 1004,
  /** Rate limit exceeded. The same request can succeed later. */
  tooOften: 416,
} as const
