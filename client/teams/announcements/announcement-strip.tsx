import { Megaphone } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { openPage } from '#ui/navigation.tsx'
import { Strip } from '#ui/strip.tsx'
import { announcementPage } from './pages.ts'

/** Shows the team's newest announcement above the chat. */
export const AnnouncementStrip = observer(function AnnouncementStrip({ session: { conversationId, team } }: { session: ChatSession }) {
  if (!team?.announcement) return null
  return <Strip icon={<Megaphone />} text={team.announcement} onTap={() => void openPage(announcementPage, { conversationId })} />
})
