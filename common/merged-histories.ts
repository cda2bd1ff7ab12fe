/** Type of a custom message that holds others: they were forwarded as one. */
export const MERGED_HISTORY = 101

export const mergedLimits = {
  messages: 100,
  /** A history in a history in a history goes no deeper. */
  depth: 3,
} as const

/** The service puts it together, with the file that it leads to: nobody can make others say what they did not. */
export interface MergedHistory {
  sessionId: string
  /** Of the chat where the messages stand. */
  sessionName: string
  url: string
  md5: string
  /** 1, and one more for each history in a history. */
  depth: number
  /** How it begins. */
  abstracts: { senderNick: string; content: string; userAccId: string }[]
}
