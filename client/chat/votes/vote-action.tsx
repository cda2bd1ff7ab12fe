import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { MessageAction } from '#client/chat/bubbles/message-action.tsx'
import { readVoteMark, VoteStatus } from '#common/votes.ts'
import type { Message } from '#im/sdk/types.ts'
import { openPage } from '#ui/navigation.tsx'
import { votePage } from './pages.ts'
import { hasEnded, votes } from './votes.ts'
import { t } from './votes-texts.ts'

/** A button below a message about a vote. It opens the vote. */
export const VoteAction = observer(function VoteAction({ message }: { message: Message }) {
  const mark = readVoteMark(message.serverExtension)
  const id = mark?.id ?? ''
  const vote = votes.of(id)
  const isOver = mark?.status === VoteStatus.ended || votes.latestCounts.get(id)?.status === VoteStatus.ended || (vote && hasEnded(vote))
  useEffect(() => votes.readCounts(message), [message])
  const isUnknown = id !== '' && !isOver && !vote
  // Loads the vote, because the message does not tell whether the user has voted.
  useEffect(() => {
    if (isUnknown) void votes.load(id)
  }, [id, isUnknown])
  if (!mark) return null
  return (
    <MessageAction isGrey={isOver} onTap={() => void openPage(votePage, { voteId: id })}>
      {isOver ? t.over : vote?.myOptionIds.length ? t.voted : t.toVote}
    </MessageAction>
  )
})
