import type { Kind } from './kind.ts'

/** Means something to the pet that two friends raise, and is not shown. */
export const spiritSignal: Kind = { type: 'custom/chatSpirit', line: () => '[聊天精灵]' }
