import { EyeOff, Flag, ShieldCheck, Trash2, Undo2 } from 'lucide-react'
import type { CirclePost } from '#common/circle.ts'
import { type Choice, choose, confirm } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { openPermissions } from './permissions-sheet.tsx'
import { deletePost, dislike, wantAgain } from './post-actions.ts'
import { isOwn } from './posts.ts'
import { reportPost } from './report-sheet.tsx'

const t = texts({
  permissions: ['权限说明', 'Who can do what'],
  remove: ['删除', 'Delete'],
  askRemove: ['删除这条动态', 'Delete this post'],
  noWayBack: ['删除后无法恢复，确定要删除吗？', 'It cannot be brought back. Delete it?'],
  dislike: ['不感兴趣', 'Not interested'],
  report: ['举报', 'Report'],
  undoDislike: ['取消不感兴趣', 'Show it again'],
})

/**
 * The list in which the post is shown. It decides what the menu offers. `person`: the posts of another account. `own`: those of
 * this account. `marked`: posts that it has liked or collected. `disliked`: posts that it has marked as "not interested".
 */
export type PostPlace = 'feed' | 'friends' | 'topic' | 'person' | 'own' | 'marked' | 'disliked'

const withOwnEntries: readonly PostPlace[] = ['feed', 'own']
const withoutOthersEntries: readonly PostPlace[] = ['marked', 'disliked']

interface Entry extends Choice<(post: CirclePost) => Promise<unknown>> {
  isFor(post: CirclePost, place: PostPlace): boolean
}

const isOwnToChange: Entry['isFor'] = (post, place) => isOwn(post) && withOwnEntries.includes(place)
const isOthers: Entry['isFor'] = (post, place) => !isOwn(post) && !withoutOthersEntries.includes(place)

/** All entries of a post's menu, in this order. */
const entries = (): Entry[] => [
  { label: t.permissions, icon: <ShieldCheck />, value: openPermissions, isFor: isOwnToChange },
  { label: t.remove, icon: <Trash2 />, danger: true, value: askToDelete, isFor: isOwnToChange },
  { label: t.dislike, icon: <EyeOff />, value: dislike, isFor: isOthers },
  { label: t.report, icon: <Flag />, value: reportPost, isFor: isOthers },
  { label: t.undoDislike, icon: <Undo2 />, value: wantAgain, isFor: (_, place) => place === 'disliked' },
]

const entriesFor = (post: CirclePost, place: PostPlace) => entries().filter(entry => entry.isFor(post, place))

export const hasMenu = (post: CirclePost, place: PostPlace): boolean => entriesFor(post, place).length > 0

export async function openPostMenu(post: CirclePost, place: PostPlace): Promise<void> {
  const act = await choose(entriesFor(post, place))
  await act?.(post)
}

async function askToDelete(post: CirclePost): Promise<void> {
  if (await confirm({ title: t.askRemove, text: t.noWayBack, ok: t.remove, danger: true })) await deletePost(post)
}
