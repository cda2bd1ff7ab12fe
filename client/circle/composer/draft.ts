import type { CommentPerm, PostDraft, Visibility } from '#common/circle.ts'
import { randomHex } from '#common/random-hex.ts'
import { session } from '#im/session.ts'
import { forgetFile, forgetFiles, keepFile, readKeptFile } from '#platform/kept-files.ts'
import { logError } from '#platform/log.ts'
import { stored } from '#platform/storage.ts'

export interface PostSettings {
  visibility: Exclude<Visibility, 'FRIENDS'>
  commentPerm: CommentPerm
  disableShare: boolean
  disableDownload: boolean
}

/** What stands under a name that the person has read. */
export interface Named {
  id: string
  name: string
}

/** What a post is to be. */
export interface Written extends PostSettings, Pick<PostDraft, 'content' | 'mentionAccounts'> {
  /** Another one after every change. */
  draftId: string
  topic?: Named
  team?: Named
  /** Names of its pictures and its video on this device. */
  files: readonly string[]
}

const nothingWritten = (): Written => ({
  draftId: randomHex(16),
  content: '',
  files: [],
  mentionAccounts: [],
  visibility: 'SQUARE',
  commentPerm: 'ALL',
  disableShare: false,
  disableDownload: false,
})

const key = () => `circle_draft_${session.accountId}`
const read = (): Written => ({ ...nothingWritten(), ...(stored.json(key()) as Partial<Written> | undefined) })

/** The post that somebody has begun, also after the app was closed. */
export const draft = {
  read,
  keep: (written: Written) => stored.setJson(key(), written),
  readFile: (name: string) => readKeptFile(key(), name),
  /** One that finds no room on the device can still be published now. */
  keepFile: (name: string, file: File) => keepFile(key(), name, file).catch(error => logError('[CirclePost] a file was not kept', error)),
  forgetFile: (name: string) => forgetFile(key(), name),
  /** Unless another one has been begun meanwhile. */
  async forget({ draftId }: Pick<Written, 'draftId'>): Promise<void> {
    if (read().draftId !== draftId) return
    stored.remove(key())
    await forgetFiles(key())
  },
}
