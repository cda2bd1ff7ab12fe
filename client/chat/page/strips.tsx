import { VoteStrip } from '#client/chat/votes/vote-strip.tsx'
import { SpiritStrip } from '#client/spirit/spirit-strip.tsx'
import { AnnouncementStrip } from '#client/teams/announcements/announcement-strip.tsx'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'

/** What lies under the title bar of a chat. Each line draws nothing while it has nothing to say there. */
export const Strips = ({ session }: { session: ChatSession }) => (
  <>
    <AnnouncementStrip session={session} />
    <VoteStrip session={session} />
    <SpiritStrip session={session} />
  </>
)
