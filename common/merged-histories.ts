/** Type of a custom message that contains a chat history: messages forwarded together as one. */
export const MERGED_HISTORY = 101

export const mergedLimits = {
  messages: 100,
  /** Maximum number of histories nested in each other. */
  depth: 3,
} as const

/** Several messages, forwarded as one. Only the server creates this, so that nobody can forge what others have said. */
export interface MergedHistory {
  sessionId: string
  /** Name of the original chat. */
  sessionName: string
  url: string
  md5: string
  /** 1 for a history of plain messages, and one more for each level of histories within it. */
  depth: number
  /** Preview of the first messages. */
  abstracts: { senderNick: string; content: string; userAccId: string }[]
}
