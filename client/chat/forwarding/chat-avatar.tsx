import { readConversationId } from '#common/im/ids.ts'
import { P2P } from '#common/im/records.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { Avatar } from '#ui/avatar.tsx'
import type { ChosenChat } from './choose-chats.tsx'

export function ChatAvatar({ chat: { conversationId, name, avatar }, size }: { chat: ChosenChat; size: number }) {
  const { type, target } = readConversationId(conversationId)
  return type === P2P ? <PersonAvatar accountId={target} size={size} /> : <Avatar ofTeam name={name} src={avatar} seed={target} size={size} />
}
