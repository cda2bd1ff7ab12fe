import { readInt, readJsonRecord, readRecord, readText } from './lenient.ts'

export const solitaireLimits = { title: 30 } as const

interface SolitaireEntry {
  /** Everybody has a number of their own, from 1. */
  seq: number
  accId: string
  nickname: string
  content: string
}

/** A list in a team that people join one after another, such as for a dinner. */
export interface Solitaire {
  id: string
  teamId: string
  title: string
  creator: string
  allowCustomContent: boolean
  /** 1: open. */
  status: number
  /** Rises with everybody who joins. */
  version: number
  total: number
  /** The asking account is on the list. */
  joined: boolean
  entries: SolitaireEntry[]
}

/** Stands in the extension of the message that shows the list. */
export interface SolitaireMark {
  id: string
  total: number
  version: number
  /** The number of who joined last. */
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
    /** Once for each account; another time changes nothing. */
    'POST /api/solitaire/:id/join'(): Solitaire
  }
}
