import { readInt, readJsonRecord, readList, readRecord, readText } from './lenient.ts'
import type { ListPage, PositionQuery } from './pages.ts'
import type { Text } from './text.ts'

export const voteLimits = { title: 30, option: 64, fewestOptions: 2, mostOptions: 10 } as const

export const VoteType = { single: 1, multiple: 2 } as const
export type VoteType = (typeof VoteType)[keyof typeof VoteType]

export const VoteStatus = { open: 1, ended: 2 } as const
export type VoteStatus = (typeof VoteStatus)[keyof typeof VoteStatus]

export interface VoteOption {
  id: string
  /** Counts from 1. */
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
  /** So many options one person may take. */
  maxChoices: number
  anonymous: boolean
  status: VoteStatus
  /** Rises with every change. */
  version: number
  totalVoters: number
  /** China's wall clock: "2026-03-07 12:00:00". */
  expireTime: string
  /** What the asking account has taken; empty before it has voted. */
  myOptionIds: string[]
  options: VoteOption[]
}

export type VoteDraft = Pick<Vote, 'teamId' | 'title' | 'voteType' | 'maxChoices' | 'anonymous' | 'expireTime'> & { options: string[] }

/** What the messages that tell of a vote say before its title. They are stored in Chinese, and read in each person's language. */
export const voteAnnouncements = {
  started: ['发起了投票：', 'Started a vote: '],
  ended: ['投票已结束：', 'Vote ended: '],
} as const satisfies Record<string, Text>

/** Stands in the extension of the messages that tell of a vote, and in the first of them always as the vote is now. */
export type VoteMark = Pick<Vote, 'id' | 'version' | 'totalVoters' | 'status' | 'creator' | 'voteType'> & {
  /** Of each option: whoever looks at the vote need not ask again after every ballot. */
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
    /** The open ones, the newest first. */
    'GET /api/team/:teamId/votes'(query: PositionQuery & { status: typeof VoteStatus.open }): ListPage<Vote>
    'POST /api/vote/create'(draft: VoteDraft): Vote
    'GET /api/vote/:id'(): Vote
    /** The newest first. An anonymous vote shows none. */
    'GET /api/vote/:id/ballots'(query: PositionQuery): ListPage<Ballot>
    /** Once for each account; the same ballot again changes nothing. */
    'POST /api/vote/:id/cast'(ballot: { optionIds: string[] }): Vote
    'POST /api/vote/:id/close'(): Vote
  }
}
