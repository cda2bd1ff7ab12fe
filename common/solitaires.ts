import { readInt, readJsonRecord, readRecord, readText } from './lenient.ts'

export const solitaireLimits = { title: 30 } as const

interface SolitaireEntry {
  /** Position in the list, from 1. */
  seq: number
  accId: string
  nickname: string
  content: string
}

/** A sign-up list in a team, such as for a dinner. */
export interface Solitaire {
  id: string
  teamId: string
  title: string
  creator: string
  allowCustomContent: boolean
  /** 1: members can join. */
  status: number
  /** Increases when a member joins. */
  version: number
  total: number
  /** Whether the requesting account is on the list. */
  joined: boolean
  entries: SolitaireEntry[]
}

/** State of a sign-up list, stored in the extension of the message that shows it. */
export interface SolitaireMark {
  id: string
  total: number
  version: number
  /** Position of the newest entry. */
  seq: number
  creator: string
}

export function readSolitaireMark(serverExtension: string | undefined): Pick<SolitaireMark, 'id' | 'total'> | undefined {
  if (!serverExtension?.includes('yxSolitaire')) return undefined
  const { id, total } = readRecord(readJsonRecord(serverExtension).yxSolitaire)
  return readText(id) ? { id: readText(id), total: readInt(total) } : undefined
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'POST /api/solitaire/create'(draft: { teamId: string; title: string; allowCustomContent: false }): Solitaire
    'GET /api/solitaire/:id'(): Solitaire
    /** Adds the account to the list. Does nothing if it is on the list already. */
    'POST /api/solitaire/:id/join'(): Solitaire
  }
}
