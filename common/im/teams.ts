import { readJsonRecord } from '../lenient.ts'
import type { Team } from './records.ts'

const discussionMark = 'im_ui_kit_group'

/** A small group without managers: every member may invite and change it. */
export function isDiscussionGroup({ serverExtension }: Pick<Team, 'serverExtension'>): boolean {
  return serverExtension === discussionMark || readJsonRecord(serverExtension)[discussionMark] === true
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'POST /api/team/create'(input: { name: string; memberAccountIds: string[] }): { teamId: string }
    'POST /api/team/manager/update'(input: { teamId: string; memberAccountIds: string[]; action: 'add' | 'remove' }): void
    /** Empties a team's history for everybody in it. */
    'POST /api/message/clear-conversation'(input: { targetId: string; conversationType: 2 }): void
  }
}
