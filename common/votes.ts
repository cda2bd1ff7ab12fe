import { readInt, readJsonRecord, readList, readRecord, readText } from './lenient.ts'
import type { ListPage, PageQuery } from './pages.ts'
import type { Text } from './text.ts'

export const voteLimits = { title: 30, option: 64, fewestOptions: 2, mostOptions: 10 } as const

export const VoteType = { single: 1, multiple: 2 } as const
export type VoteType = (typeof VoteType)[keyof typeof VoteType]

export const VoteStatus = { open: 1, ended: 2 } as const
export type VoteStatus = (typeof VoteStatus)[keyof typeof VoteStatus]

export interface VoteOption {
  id: string
  /** Position in the vote, from 1. */
  seq: number
  content: string
  count: number
}

export interface Ballot {
  accId: string
  nickname: string
  optionIds: string[]
}

export interface Vote {
  id: string
  teamId: string
  title: string
  creator: string
  voteType: VoteType
  /** Maximum number of options in a ballot. */
  maxChoices: number
  anonymous: boolean
  status: VoteStatus
  /** Increases with every change. */
  version: number
  totalVoters: number
  /** Local time in China, such as "2026-03-07 12:00:00". */
  expireTime: string
  /** Options chosen by the requesting account, or empty. */
  myOptionIds: string[]
  options: VoteOption[]
}

export type VoteDraft = Pick<Vote, 'teamId' | 'title' | 'voteType' | 'maxChoices' | 'anonymous' | 'expireTime'> & { options: string[] }

/** Text before the title in messages about a vote. Stored in Chinese, and displayed in the reader's language. */
export const voteAnnouncements = {
  started: ['发起了投票：', 'Started a vote: '],
  ended: ['投票已结束：', 'Vote ended: '],
} as const satisfies Record<string, Text>

/** State of a vote, in the extension of messages about it. The first message is updated with each ballot. */
export type VoteMark = Pick<Vote, 'id' | 'version' | 'totalVoters' | 'status' | 'creator' | 'voteType'> & {
  /** Votes for each option, so that the app need not load the vote after each ballot. */
  counts: number[]
}

export function readVoteMark(serverExtension: string | undefined): Omit<VoteMark, 'creator' | 'voteType'> | undefined {
  if (!serverExtension?.includes('yxVote')) return undefined
  const { id, version, totalVoters, status, counts } = readRecord(readJsonRecord(serverExtension).yxVote)
  if (!readText(id)) return undefined
  return {
    id: readText(id),
    version: readInt(version),
    totalVoters: readInt(totalVoters),
    status: readInt(status, VoteStatus.open) === VoteStatus.open ? VoteStatus.open : VoteStatus.ended,
    counts: readList(counts, count => readInt(count)),
  }
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    /** Open votes, newest first. */
    'GET /api/team/:teamId/votes'(query: PageQuery & { status: typeof VoteStatus.open }): ListPage<Vote>
    'POST /api/vote/create'(draft: VoteDraft): Vote
    'GET /api/vote/:id'(): Vote
    /** Newest first. Empty for anonymous votes. */
    'GET /api/vote/:id/ballots'(query: PageQuery): ListPage<Ballot>
    /** Each account votes once. Repeating the same ballot changes nothing. */
    'POST /api/vote/:id/cast'(ballot: { optionIds: string[] }): Vote
    'POST /api/vote/:id/close'(): Vote
  }
}
