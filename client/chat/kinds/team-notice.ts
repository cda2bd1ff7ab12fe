import { friendAddingText } from '#client/teams/notifications/friend-adding.ts'
import { kindTexts } from '#common/im/message-texts.ts'
import { MessageType } from '#common/im/records.ts'
import { readRecord } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'
import type { Kind } from './kind.ts'

const t = texts({ line: kindTexts.notification })

/** A notice about a change in a team. `line` does not say what has changed, except for the friend-adding setting. */
export const teamNotice: Kind = {
  type: MessageType.notification,
  line: ({ attachment }) => friendAddingText(readRecord(readRecord(attachment).updatedTeamInfo)) ?? t.line,
  frame: 'middle',
}
