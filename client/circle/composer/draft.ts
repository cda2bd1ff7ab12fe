import type { CommentPerm, PostDraft, Visibility } from '#common/circle.ts'
import { session } from '#im/session.ts'
import { forgetFiles, keepFiles, readKeptFiles } from '#platform/kept-files.ts'
import { stored } from '#platform/storage.ts'

export interface PostSettings {
  visibility: Visibility
  commentPerm: CommentPerm
  disableShare: boolean
  disableDownload: boolean
}

/** What a post is to be, without its pictures. */
export interface Written extends PostSettings, Pick<PostDraft, 'content' | 'mentionAccounts'> {
  topic?: { id: string; name: string }
  team?: { id: string; name: string }
}

export const nothingWritten: Written = {
  content: '',
  mentionAccounts: [],
  visibility: 'SQUARE',
  commentPerm: 'ALL',
  disableShare: false,
  disableDownload: false,
}

const key = () => `circle_draft_${session.accountId}`

/** The post that somebody has begun, also after the app was closed. */
export const draft = {
  read: (): Written => ({ ...nothingWritten, ...(stored.json(key()) as Partial<Written> | undefined) }),
  readFiles: () => readKeptFiles(key()),
  keep: (written: Written) => stored.setJson(key(), written),
  keepFiles: (files: readonly File[]) => keepFiles(key(), files),
  async forget(): Promise<void> {
    stored.remove(key())
    await forgetFiles(key())
  },
}
