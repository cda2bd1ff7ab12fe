import type { SentMessage } from './im/records.ts'
import type { Text } from './text.ts'

/** Translates what somebody is writing, and talks to nobody. */
export const TRANSLATOR = 'translation'

/** Accounts for which a model speaks have names in place of numbers. */
export const isAiAccount = (accountId: string): boolean => accountId.startsWith('ai-') || accountId === TRANSLATOR

/** Each conversation with an AI user has an account of its own, such as "ai-tovi.5f0c…": this is the AI user behind it. */
export const aiUserOf = (accountId: string): string => accountId.split('.')[0] ?? ''

/** JSON in the `serverExtension` of an AI user. */
export interface AiUserExtension {
  /** People may talk to it, and name it in their chats. */
  aiChat?: 0 | 1
  /** It stands above the conversations, until somebody takes it away there. */
  pinDefault?: 0 | 1
  /** Shown in a chat in which nothing was said yet. */
  welcomeText?: Text
}

/** A conversation of one person with an AI user: an account that only this person knows. */
export interface AiBot {
  accid: string
  ownerid: string
  /** What it is about; "" until something was said. */
  name: string
  createTime: number
}

/** How far the answer of a model is. */
export const AiStream = { streaming: -1, none: 0, placeholder: 1, stopped: 2, generated: 4, aborted: 5 } as const

/** Whoever asked for it in other people's chats is its sender there. */
export const isAiReply = ({ aiConfig }: Pick<SentMessage, 'aiConfig'>): boolean => aiConfig?.aiStatus === 2

/** Whose words a message is: in a chat with others, an AI user answers through whoever has asked it. */
export const speakerOf = ({ senderId, aiConfig }: Pick<SentMessage, 'senderId' | 'aiConfig'>): string =>
  aiConfig?.aiStatus === 2 ? aiConfig.accountId : senderId

export const isAnswering = ({ aiConfig }: Pick<SentMessage, 'aiConfig'>): boolean =>
  aiConfig?.aiStreamStatus === AiStream.streaming || aiConfig?.aiStreamStatus === AiStream.placeholder

/** Of a recording that is written down. */
export const mostBytesOfSpeech = 4 * 1024 * 1024

declare module './backend.ts' {
  interface BackendCalls {
    /** Takes a form with a recording, and answers what was said in it. For VIP. */
    'POST /api/upload/voice-to-text'(): string
  }
}
