import type { SentMessage } from './im/records.ts'
import type { Text } from './text.ts'

/** Account id of the AI that translates drafts. It has no chats. */
export const TRANSLATOR = 'translation'

/** True for AI users. Their account ids are words, those of people are numbers. */
export const isAiAccount = (accountId: string): boolean => accountId.startsWith('ai-') || accountId === TRANSLATOR

/** Returns the AI user behind an account. Each conversation with an AI user has its own account, such as "ai-tovi.5f0c…". */
export const aiUserOf = (accountId: string): string => accountId.split('.')[0] ?? ''

/** JSON in the `serverExtension` of an AI user. */
export interface AiUserExtension {
  /** 1: people can chat with this AI user, and mention it in other chats. */
  aiChat?: 0 | 1
  /** 1: this AI user is pinned above the conversation list, until the person unpins it. */
  pinDefault?: 0 | 1
  /** Shown in a chat that has no messages yet. */
  welcomeText?: Text
}

/** A person's conversation with an AI user. It has its own account, `accid`, which only this person can see. */
export interface AiBot {
  accid: string
  ownerid: string
  /** The first question of the conversation, or "" before there is one. */
  name: string
  createTime: number
}

/** State of an AI answer: whether the model is still writing it, or how it has ended. */
export const AiStream = { streaming: -1, none: 0, placeholder: 1, stopped: 2, generated: 4, aborted: 5 } as const

/** True for an AI answer. In a chat between people, `senderId` is the person who asked, not the AI. */
export const isAiReply = ({ aiConfig }: Pick<SentMessage, 'aiConfig'>): boolean => aiConfig?.aiStatus === 2

/** Returns who wrote a message: for an AI answer the AI user, not its sender. */
export const authorOf = ({ senderId, aiConfig }: Pick<SentMessage, 'senderId' | 'aiConfig'>): string =>
  aiConfig?.aiStatus === 2 ? aiConfig.accountId : senderId

export const isAnswering = ({ aiConfig }: Pick<SentMessage, 'aiConfig'>): boolean =>
  aiConfig?.aiStreamStatus === AiStream.streaming || aiConfig?.aiStreamStatus === AiStream.placeholder

/** Maximum size of a recording for speech recognition. */
export const mostBytesOfRecording = 4 * 1024 * 1024

declare module './backend.ts' {
  interface BackendCalls {
    /** Transcribes the recording in a form upload. Only for VIPs. */
    'POST /api/upload/voice-to-text'(): string
  }
}
