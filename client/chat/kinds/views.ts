import type { ComponentType } from 'react'
import { CallRecordView } from '#client/calls/call-record-view.tsx'
import { ContactCardView } from '#client/chat/cards/contact-card-view.tsx'
import { JsonCardView } from '#client/chat/cards/json-card-view.tsx'
import { SharedPostView } from '#client/chat/cards/shared-post-view.tsx'
import { SystemNoticeView } from '#client/chat/cards/system-notice-view.tsx'
import { MergedHistoryView } from '#client/chat/merged/merged-view.tsx'
import { InWordsView } from './in-words-view.tsx'
import type { ViewProps } from './kind.ts'
import type { KindName } from './kinds.ts'
import { AudioView, FileView, ImageView, VideoView } from './media-views.tsx'
import { RevokedView } from './revoked-view.tsx'
import { TeamNoticeView } from './team-notice-view.tsx'
import { TextView } from './text-view.tsx'
import { TipView } from './tip-view.tsx'
import { TitledTextView } from './titled-text-view.tsx'
import { UnknownView } from './unknown-view.tsx'

/** The component that draws each kind of message, if any. Not part of `kinds.ts`, which the list of chats loads much earlier. */
export const views: Record<KindName, ComponentType<ViewProps> | undefined> = {
  revoked: RevokedView,
  text: TextView,
  titledText: TitledTextView,
  image: ImageView,
  video: VideoView,
  audio: AudioView,
  file: FileView,
  place: InWordsView,
  call: CallRecordView,
  mergedHistory: MergedHistoryView,
  contactCard: ContactCardView,
  jsonCard: JsonCardView,
  sharedPost: SharedPostView,
  systemNotice: SystemNoticeView,
  spiritSignal: undefined,
  teamNotice: TeamNoticeView,
  tip: TipView,
  unknown: UnknownView,
}
