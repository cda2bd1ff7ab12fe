import { lineOf } from '#client/chat/kinds/kinds.ts'
import type { SentMessage } from '#common/im/records.ts'
import { readSolitaireMark } from '#common/solitaires.ts'
import { readVoteMark, VoteStatus } from '#common/votes.ts'
import { texts } from '#ui/language.ts'

const t = texts({
  solitaire: [(people: number) => `[接龙] 已有 ${people} 人参与`, people => `[List] ${people} joined`],
  voteEnded: ['[投票] 已结束', '[Vote] Ended'],
  vote: [(people: number) => `[投票] ${people} 人已投`, people => `[Vote] ${people} voted`],
})

/** What the list says of a chat's last message: of a vote how it stands, not how it began. */
export function lastLineOf(message: SentMessage): string {
  const solitaire = readSolitaireMark(message.serverExtension)
  if (solitaire) return t.solitaire(solitaire.total)
  const vote = readVoteMark(message.serverExtension)
  if (!vote) return lineOf(message)
  return vote.status === VoteStatus.open ? t.vote(vote.totalVoters) : t.voteEnded
}
