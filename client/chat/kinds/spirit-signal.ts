import type { Kind } from './kind.ts'

/** A signal to the virtual pet that two friends raise together. Chats do not show it. */
export const spiritSignal: Kind = { type: 'custom/chatSpirit', line: () => '[聊天精灵]' }
