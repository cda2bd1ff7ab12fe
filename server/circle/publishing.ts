import { z } from 'zod'
import { type CirclePost, circleLimits, type PostDraft } from '#common/circle.ts'
import { videoCoverUrl } from '#common/files.ts'
import { ImCode } from '#common/im/codes.ts'
import { refusals } from '#common/refusals.ts'
import { writtenText } from '#server/common-info/written-text.ts'
import type { Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { Id, says } from '#server/core/schemas.ts'
import { ownFile } from '#server/files/addresses.ts'
import { requireOwnFiles } from '#server/files/store.ts'
import { findMember, refuseBanned } from '#server/people/membership.ts'
import { hasVip } from '#server/people/standing.ts'
import { notify } from './notices.ts'
import { findSeenPost, requireMayWrite } from './seeing.ts'
import { showPost, sightOf } from './show.ts'
import type { PostRow } from './tables.ts'
import { countInTopic, findTopic } from './topics.ts'

const Flag = z.literal([0, 1])
const Media = z.object({
  mediaType: z.enum(['IMAGE', 'VIDEO']),
  url: ownFile,
  durationSec: z.int().min(0).max(36_000).optional(),
})

export const Draft = z.object({
  content: writtenText({ called: ['动态', 'the post'], most: circleLimits.text, mayBeEmpty: true }),
  mediaList: z.array(Media).refine(
    list => {
      const videos = list.filter(({ mediaType }) => mediaType === 'VIDEO').length
      return videos <= circleLimits.videos && list.length - videos <= circleLimits.pictures
    },
    says('最多选 9 张图片和 1 个视频', 'Choose at most 9 pictures and 1 video'),
  ),
  topicId: Id.optional(),
  teamId: Id.optional(),
  visibility: z.enum(['SQUARE', 'HOMEPAGE', 'FRIENDS', 'SECRET']),
  commentPerm: z.enum(['ALL', 'FRIENDS', 'NONE']),
  forbidDownload: Flag,
  forbidShare: Flag,
  mentionAccounts: z.array(Id).max(circleLimits.mentions),
  draftId: Id.optional(),
})

const day = 24 * 3600_000

export async function publishPost(tx: Tx, account: string, draft: PostDraft): Promise<CirclePost> {
  const { mediaList, teamId = null, topicId = null, draftId = null, mentionAccounts, ...fields } = draft
  if (!draft.content && mediaList.length === 0) refuse(['请填写内容', 'Write something, or add a picture'])
  await requireMayWrite(tx, account)
  // Who taps twice, or publishes from two phones, has one share.
  await tx.takeTurn(`posts of ${account}`)
  const published = draftId && (await findPublished(tx, account, draftId))
  if (published) return showPublished(tx, published)
  await requireRoomToday(tx, account)
  if (topicId && !findTopic(topicId)) refuse(['话题不存在', 'This topic does not exist'])
  if (teamId) {
    if (!(await findMember(tx, teamId, account))) refuse(refusals.notMember, ImCode.notMember)
    await refuseBanned(tx, teamId)
  }
  await requireOwnFiles(
    tx,
    account,
    mediaList.map(({ url }) => url),
  )
  const media = mediaList.map(({ mediaType, url, durationSec = 0 }, index) => {
    const coverUrl = mediaType === 'VIDEO' ? videoCoverUrl(url) : undefined
    return { id: String(index), mediaType, url, coverUrl, durationSec, sortNo: index }
  })
  const mentions = [...new Set(mentionAccounts)].filter(mentioned => mentioned !== account)
  const row = await tx
    .insertInto('posts')
    .values({
      ...fields,
      authorId: account,
      topicId,
      teamId,
      draftId,
      media: JSON.stringify(media),
      mentions: JSON.stringify(mentions),
      createdAt: tx.now,
    })
    .returningAll()
    .executeTakeFirstOrThrow()
  await tx
    .insertInto('postAuthors')
    .values({ accountId: account, newestPost: row.id })
    .onConflict(conflict => conflict.column('accountId').doUpdateSet({ newestPost: row.id }))
    .execute()
  await countInTopic(tx, row, 1)
  for (const accountId of mentions) {
    if (await findSeenPost(tx, accountId, String(row.id))) await notify(tx, { accountId, actorId: account, type: 'MENTION', postId: row.id })
  }
  return showPublished(tx, row)
}

/** The answer was lost on its way, so the app asks again. */
function findPublished(tx: Tx, authorId: string, draftId: string): Promise<PostRow | undefined> {
  return tx.selectFrom('posts').selectAll().where('authorId', '=', authorId).where('draftId', '=', draftId).executeTakeFirst()
}

async function showPublished(tx: Tx, row: PostRow): Promise<CirclePost> {
  const earlier = await tx.selectFrom('posts').select('id').where('authorId', '=', row.authorId).where('id', '<', row.id).limit(1).execute()
  return { ...(await showPost(sightOf(tx, row.authorId), row)), firstPublish: earlier.length === 0 }
}

async function requireRoomToday(tx: Tx, account: string): Promise<void> {
  const { today } = await tx
    .selectFrom('posts')
    .select(({ fn }) => fn.countAll<number>().as('today'))
    .where('authorId', '=', account)
    .where('createdAt', '>', tx.now - day)
    .executeTakeFirstOrThrow()
  const most = (await hasVip(tx, account, tx.now)) ? circleLimits.postsEachDayOfVip : circleLimits.postsEachDay
  if (today >= most) refuse([`每天最多发表 ${most} 条动态`, `You can publish ${most} posts a day`])
}
