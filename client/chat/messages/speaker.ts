import type { SentMessage } from '#common/im/records.ts'

/** Whose words they are: in a chat with others, an AI user answers through whoever has asked it. */
export const speakerOf = ({ senderId, aiConfig }: Pick<SentMessage, 'senderId' | 'aiConfig'>): string =>
  aiConfig?.aiStatus === 2 ? aiConfig.accountId : senderId
