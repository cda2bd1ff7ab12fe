import { EyeOff, Trash2, Undo2 } from 'lucide-react'
import type { CirclePost } from '#common/circle.ts'
import { type Choice, choose, confirm } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { deletePost, dislike, wantAgain } from './post-actions.ts'
import { isOwn } from './posts.ts'

const t = texts({
  remove: ['删除', 'Delete'],
  askRemove: ['删除这条动态', 'Delete this post'],
  noWayBack: ['删除后无法恢复，确定要删除吗？', 'It cannot be brought back. Delete it?'],
  dislike: ['不感兴趣', 'Not interested'],
  undoDislike: ['取消不感兴趣', 'Show it again'],
})

/** Where the post stands: what can be done with it depends on that. */
export type PostPlace = 'feed' | 'friends' | 'topic' | 'disliked'

interface Entry extends Choice<(post: CirclePost) => Promise<unknown>> {
  isFor(post: CirclePost, place: PostPlace): boolean
}

/** Everything behind the dots of a post, in this order. */
const entries = (): Entry[] => [
  { label: t.remove, icon: <Trash2 />, danger: true, value: askToDelete, isFor: (post, place) => isOwn(post) && place === 'feed' },
  { label: t.dislike, icon: <EyeOff />, value: dislike, isFor: (post, place) => !isOwn(post) && place !== 'disliked' },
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
