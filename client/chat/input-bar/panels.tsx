import { CirclePlus, Mic, Smile } from 'lucide-react'
import type { ComponentType, ReactNode } from 'react'
import type { ChatActions } from '#client/chat/chat-actions.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { texts } from '#ui/language.ts'
import { lazyPart } from '#ui/navigation.tsx'

const t = texts({
  voice: ['语音', 'Voice'],
  emoji: ['表情', 'Emoji'],
  more: ['更多', 'More'],
})

export interface PanelProps {
  chat: ChatActions
  /** Closes the panel. */
  onDone: () => void
}

/** A panel that replaces the keyboard below the input bar, and the button that opens it. */
export interface InputPanel {
  label: () => string
  icon: ReactNode
  /** Position of the button: before or behind the text field, or in the place of "send" while there is no text. */
  place: 'before' | 'behind' | 'send'
  /** Whether a chat offers this panel. If missing, all chats offer it. */
  isFor?: (session: ChatSession) => boolean
  View: ComponentType<PanelProps>
}

/** All panels, in the order of their buttons. */
export const panels: readonly InputPanel[] = [
  {
    label: () => t.voice,
    icon: <Mic />,
    place: 'before',
    isFor: chat => !chat.isTextOnly,
    View: lazyPart(() => import('#client/chat/voice/record-panel.tsx')),
  },
  { label: () => t.emoji, icon: <Smile />, place: 'behind', View: lazyPart(() => import('#client/chat/stickers/sticker-panel.tsx')) },
  { label: () => t.more, icon: <CirclePlus />, place: 'send', View: lazyPart(() => import('./more-panel.tsx')) },
]
