import type { Kind } from '#client/chat/kinds/kind.ts'
import { kindOf, kinds, lineOf } from '#client/chat/kinds/kinds.ts'
import { tipText } from '#client/chat/kinds/tip.ts'
import { authorOf } from '#common/ai.ts'
import { MessageType, type SentMessage, TEAM } from '#common/im/records.ts'
import { readSolitaireMark } from '#common/solitaires.ts'
import { readVoteMark, VoteStatus } from '#common/votes.ts'
import { people } from '#im/people/people.ts'
import { im } from '#im/sdk/im.ts'
import { texts } from '#ui/language.ts'

const t = texts({
  said: [(name: string, line: string) => `${name}：${line}`, (name, line) => `${name}: ${line}`],
  solitaire: [(people: number) => `[接龙] 已有 ${people} 人参与`, people => `[List] ${people} joined`],
  voteEnded: ['[投票] 已结束', '[Vote] Ended'],
  vote: [(people: number) => `[投票] ${people} 人已投`, people => `[Vote] ${people} voted`],
})

/** Describes the last message of a chat in one line, for the list of chats. In a team, the line begins with the sender's name. */
export function lastLineOf(message: SentMessage): string {
  const solitaire = readSolitaireMark(message.serverExtension)
  if (solitaire) return t.solitaire(solitaire.total)
  const vote = readVoteMark(message.serverExtension)
  if (vote) return vote.status === VoteStatus.open ? t.vote(vote.totalVoters) : t.voteEnded
  if (message.messageType === MessageType.tip) return tipText(message)
  const name = shownSenderOf(message)
  return name ? t.said(name, lineOf(message)) : lineOf(message)
}

function shownSenderOf(message: SentMessage): string {
  const { frame }: Kind = kinds[kindOf(message)]
  const author = authorOf(message)
  if (message.conversationType !== TEAM || frame === 'middle' || author === im.account) return ''
  return people.aliasOf(author) || people.nicknameOf(author)
}
