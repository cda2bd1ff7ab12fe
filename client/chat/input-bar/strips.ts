import type { ComponentType } from 'react'
import { TranslationStrip } from '#client/chat/ai/translation-strip.tsx'
import type { ChatActions } from '#client/chat/chat-actions.ts'
import { ReplyStrip } from './reply-strip.tsx'

/** The strips above the text field, from top to bottom. Each draws nothing if it has nothing to show. */
export const strips: readonly ComponentType<{ chat: ChatActions }>[] = [TranslationStrip, ReplyStrip]
