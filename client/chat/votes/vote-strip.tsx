import { ChartPie } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { TEAM } from '#common/im/records.ts'
import { readVoteMark } from '#common/votes.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { im } from '#im/sdk/im.ts'
import { openPage } from '#ui/navigation.tsx'
import { Strip } from '#ui/strip.tsx'
import { votePage } from './pages.ts'
import { hasEnded, votes } from './votes.ts'
import { t } from './votes-texts.ts'

/** The newest open vote of a team, above its messages. */
export const VoteStrip = observer(function VoteStrip({ session: { type, target, conversationId } }: { session: ChatSession }) {
  useEffect(() => {
    if (type !== TEAM) return
    const find = () => void votes.findOpenOne(target)
    find()
    return im.follow({
      onDataSync: find,
      // Loads the vote again when a message says that a vote has started or ended.
      onReceiveMessages: ({ messages }) => {
        if (messages.some(message => message.conversationId === conversationId && readVoteMark(message.serverExtension))) find()
      },
    })
  }, [type, target, conversationId])
  const vote = votes.of(votes.openOnes.get(target) ?? '')
  if (!vote || hasEnded(vote)) return null
  const open = async () => {
    await openPage(votePage, { voteId: vote.id })
    void votes.findOpenOne(target)
  }
  return <Strip icon={<ChartPie />} text={vote.title} end={t.voters(vote.totalVoters)} onTap={() => void open()} />
})
