import type { CommentPerm, PostDraft, Visibility } from '#common/circle.ts'
import { randomHex } from '#common/random-hex.ts'
import { session } from '#im/session.ts'
import { deleteKeptFile, deleteKeptFiles, keepFile, readKeptFile } from '#platform/kept-files.ts'
import { logError } from '#platform/log.ts'
import { stored } from '#platform/storage.ts'

export interface PostSettings {
  visibility: Exclude<Visibility, 'FRIENDS'>
  commentPerm: CommentPerm
  disableShare: boolean
  disableDownload: boolean
}

export interface TopicOrTeam {
  id: string
  name: string
}

export interface StoredDraft extends PostSettings, Pick<PostDraft, 'content' | 'mentionAccounts'> {
  /** Changes whenever the draft changes. Used as the idempotency key when the post is published. */
  draftId: string
  topic?: TopicOrTeam
  team?: TopicOrTeam
  /** Names of the pictures and the video in the device's file storage. */
  files: readonly string[]
}

const emptyDraft = (): StoredDraft => ({
  draftId: randomHex(16),
  content: '',
  files: [],
  mentionAccounts: [],
  visibility: 'SQUARE',
  commentPerm: 'ALL',
  disableShare: false,
  disableDownload: false,
})

const key = () => `circle_draft_${session.accountId}` as const
const read = (): StoredDraft => ({ ...emptyDraft(), ...(stored.json(key()) as Partial<StoredDraft> | undefined) })

/** The account's unfinished post. It is stored on the device, and still there when the app starts again. */
export const draft = {
  read,
  keep: (written: StoredDraft) => stored.setJson(key(), written),
  readFile: (name: string) => readKeptFile(key(), name),
  /** Only logs a failure: the file can still be published, but is missing after a restart. */
  keepFile: (name: string, file: File) => keepFile(key(), name, file).catch(error => logError('[CirclePost] a file was not kept', error)),
  forgetFile: (name: string) => deleteKeptFile(key(), name),
  /** Deletes the draft, unless it was changed after the post was sent. */
  async forget({ draftId }: Pick<StoredDraft, 'draftId'>): Promise<void> {
    if (read().draftId !== draftId) return
    stored.remove(key())
    await deleteKeptFiles(key())
  },
}
