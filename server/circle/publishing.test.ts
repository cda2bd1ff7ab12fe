import { afterAll, beforeAll, expect, test } from 'vitest'
import type { CirclePost, PostDraft } from '#common/circle.ts'
import { day } from '#common/durations.ts'
import { MessageType, P2P } from '#common/im/records.ts'
import type { ListPage } from '#common/pages.ts'
import { textTo } from '#server/im/testing.ts'
import { startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const publish = (author: TestAccount, post: Partial<PostDraft> = {}, key?: string) => {
  const usual = {
    content: '今天的晚霞',
    mediaList: [],
    mentionAccounts: [],
    visibility: 'SQUARE',
    commentPerm: 'ALL',
    forbidDownload: 0,
    forbidShare: 0,
  }
  return author.post<CirclePost>('/api/circle/posts', { ...usual, ...post }, key)
}

test('a post that is sent repeatedly is published once, even when the daily limit is reached', async () => {
  const author = await server.account()
  const first = await Promise.all([1, 2, 3].map(() => publish(author, {}, 'a')))
  expect(new Set(first.map(({ data }) => data?.id)).size).toBe(1)
  expect(first.map(({ data }) => data?.firstPublish)).toEqual([true, true, true])
  for (let count = 1; count < 20; count++) await publish(author)
  expect(await publish(author)).toMatchObject({ code: 1000, message: '每天最多发表 20 条动态' })
  expect((await publish(author, {}, 'a')).data?.id).toBe(first[0]?.data?.id)
  expect((await author.get<ListPage<CirclePost>>('/api/circle/mine/posts?size=50')).data?.list).toHaveLength(20)
})

test('deleted posts count towards the daily limit, and a post after them is not the first one of the account', async () => {
  const author = await server.account()
  for (let count = 0; count < 20; count++) {
    const { data } = await publish(author)
    expect(data?.firstPublish).toBe(count === 0)
    await author.delete(`/api/circle/posts/${data?.id}`)
  }
  expect(await publish(author)).toMatchObject({ code: 1000, message: '每天最多发表 20 条动态' })
  await server.advance(day)
  expect(await publish(author)).toMatchObject({ code: 0, data: { firstPublish: false } })
})

test('a message shows a shared post until the post is deleted or rejected, and cannot be forwarded after that', async () => {
  const [author, reader] = [await server.account(), await server.account()]
  const device = await reader.connect()
  const { data: post } = await publish(author)
  const card = { messageType: MessageType.custom, attachment: { type: 'circle_share', data: { postId: post?.id } } } as const
  const sent = await device.ask('sendMessage', textTo(author, card))
  const forward = async () => (await device.request('sendMessage', textTo(author, { ...card, forwardOf: sent }))).errorDetails
  const shown: unknown[] = []
  for (const decide of [
    () => server.admin(`reject-post ${post?.id} 广告`),
    () => server.admin(`accept-post ${post?.id}`),
    () => author.delete(`/api/circle/posts/${post?.id}`),
  ]) {
    await decide()
    const atOnce = await forward()
    await server.advance(1000)
    const { message } = await device.next('onMessageModified')
    shown.push([atOnce, await forward(), (message.attachment as { data: { content: string } }).data.content])
  }
  const refusal = '这条动态不能转发'
  const gone = [refusal, refusal, '这条动态已被删除']
  expect(shown).toEqual([gone, [refusal, undefined, '今天的晚霞'], gone])
})

test('only the author can send a post that must not be shared, or its pictures', async () => {
  const [author, reader] = [await server.account(), await server.account()]
  const url = '/files/circle/202603/sea.jpg'
  await server.app.db.write(tx =>
    tx.insertInto('files').values({ key: 'circle/202603/sea.jpg', type: 'image/jpeg', size: 9, ownerId: author.id, createdAt: tx.now }).execute(),
  )
  const { data: open } = await publish(author)
  const { data: kept } = await publish(author, { forbidShare: 1, mediaList: [{ mediaType: 'IMAGE', url }] })
  const send = async (sender: TestAccount, receiver: TestAccount, content: object) => {
    const device = await sender.connect()
    const message = { messageClientId: crypto.randomUUID(), conversationType: P2P, receiverId: receiver.id, text: '', ...content }
    const { errorDetails } = await device.request('sendMessage', { message })
    device.close()
    return errorDetails
  }
  const card = (postId?: string) => ({ messageType: MessageType.custom, attachment: { type: 'circle_share', data: { postId } } })
  const picture = { messageType: MessageType.image, attachment: { url, name: 'sea.jpg', ext: 'jpg', size: 9 } }
  for (const content of [card(kept?.id), picture]) {
    expect(await send(reader, author, content)).toBe('这条动态不能转发')
    expect(await send(author, reader, content)).toBeUndefined()
  }
  expect(await send(reader, author, card(open?.id))).toBeUndefined()
})
