import { friendAddingText } from '#client/teams/notifications/friend-adding.ts'
import { kindTexts } from '#common/im/message-texts.ts'
import { MessageType } from '#common/im/records.ts'
import { readRecord } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'
import type { Kind } from './kind.ts'

const t = texts({ line: kindTexts.notification })

/** Something changed in a team. Lists have one line for all changes but the one that says what members may do with each other. */
export const teamNotice: Kind = {
  type: MessageType.notification,
  line: ({ attachment }) => friendAddingText(readRecord(readRecord(attachment).updatedTeamInfo)) ?? t.line,
  frame: 'middle',
}
