import type { Module } from '#server/core/module.ts'
import { voiceToText } from './voice-to-text.ts'

/** What is asked of models outside: no AI user is there without them. */
export const ai: Module = {
  routes: voiceToText,
}
