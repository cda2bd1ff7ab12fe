import { MessageType } from '#common/im/records.ts'
import { readText } from '#common/lenient.ts'
import { call } from './call.ts'
import { contactCard } from './contact-card.ts'
import { customContent } from './custom-content.ts'
import { jsonCard } from './json-card.ts'
import type { Kind, KindFields } from './kind.ts'
import { audio, file, image, video } from './media.ts'
import { mergedHistory } from './merged-history.ts'
import { place } from './place.ts'
import { revoked } from './revoked.ts'
import { sharedPost } from './shared-post.ts'
import { spiritSignal } from './spirit-signal.ts'
import { systemNotice } from './system-notice.ts'
import { teamNotice } from './team-notice.ts'
import { text } from './text.ts'
import { tip } from './tip.ts'
import { titledText } from './titled-text.ts'
import { unknown } from './unknown.ts'

/** All kinds of messages. A message is of the first kind that fits. `unknown` fits all. */
export const kinds = {
  revoked,
  text,
  titledText,
  image,
  video,
  audio,
  file,
  place,
  call,
  mergedHistory,
  contactCard,
  jsonCard,
  sharedPost,
  systemNotice,
  spiritSignal,
  teamNotice,
  tip,
  unknown,
} satisfies Record<string, Kind>

export type KindName = keyof typeof kinds
const entries = Object.entries<Kind>(kinds) as [KindName, Kind][]

export function kindOf(message: KindFields): KindName {
  const type = message.messageType === MessageType.custom ? `custom/${readText(customContent(message).type)}` : message.messageType
  return entries.find(([, kind]) => (kind.type ?? type) === type && (kind.fits?.(message) ?? true))?.[0] ?? 'unknown'
}

/** Describes a message in one line. */
export const lineOf = (message: KindFields): string => kinds[kindOf(message)].line(message)
