import type { Im } from './types.ts'

export const im: Im = undefined as unknown as Im
