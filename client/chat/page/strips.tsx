import { VoteStrip } from '#client/chat/votes/vote-strip.tsx'
import { SpiritStrip } from '#client/spirit/spirit-strip.tsx'
import { AnnouncementStrip } from '#client/teams/announcements/announcement-strip.tsx'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'

/** Everything between a chat's title bar and its messages. Each strip draws nothing if it has nothing to show. */
export const Strips = ({ session }: { session: ChatSession }) => (
  <>
    <AnnouncementStrip session={session} />
    <VoteStrip session={session} />
    <SpiritStrip session={session} />
  </>
)
