import { texts } from '#ui/language.ts'
import type { Kind } from './kind.ts'

const t = texts({ line: ['[聊天记录]', '[Chat history]'] })

export const mergedHistory: Kind = { type: 'custom/101', line: () => t.line }
