import { readJsonRecord } from '../lenient.ts'
import type { Team } from './records.ts'

const discussionMark = 'im_ui_kit_group'

/** A small group without managers: every member may invite and change it. */
export function isDiscussionGroup({ serverExtension }: Pick<Team, 'serverExtension'>): boolean {
  return serverExtension === discussionMark || readJsonRecord(serverExtension)[discussionMark] === true
}
