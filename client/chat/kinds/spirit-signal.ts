import type { Kind } from './kind.ts'

/** A signal to the pet that two friends raise together. It is not shown. */
export const spiritSignal: Kind = { type: 'custom/chatSpirit', line: () => '[聊天精灵]' }
