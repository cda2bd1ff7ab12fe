import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PrivacySettings, UserProfile } from '#common/accounts.ts'
import { defaultPrivacy, serviceAccounts } from '#common/accounts.ts'
import { ImCode } from '#common/im/codes.ts'
import type { User } from '#common/im/records.ts'
import { ReplyCode } from '#common/reply.ts'
import { makeFriends } from '#server/friends/friends.ts'
import { textTo } from '#server/im/testing.ts'
import { startTestServer, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const extensionOf = (user: User | undefined) => JSON.parse(user?.serverExtension ?? '')

test('only the account itself gets its phone number and email, over HTTP and the chat socket', async () => {
  const [anna, ben] = [await server.account(), await server.account({ email: 'ben@example.com' })]
  const profile = async (asker: typeof anna) => (await asker.get<UserProfile>(`/api/users/${ben.id}`)).data
  expect(await profile(ben)).toMatchObject({ email: 'ben@example.com', phone: expect.any(String) })
  const [device, own] = [await anna.connect(), await ben.connect()]
  expect(await own.ask('getUserList', { accountIds: [ben.id] })).toMatchObject([{ email: 'ben@example.com' }])
  const [seen, service] = await device.ask('getUserList', { accountIds: [ben.id, serviceAccounts.support, 'nobody'] })
  expect(service?.accountId ?? '').not.toBe('')
  for (const stranger of [await profile(anna), seen]) {
    for (const secret of ['email', 'phone', 'mobile', 'vipUntil']) expect(stranger).not.toHaveProperty(secret)
  }
})

test('friends are notified of a changed profile, and no app can forge badges', async () => {
  const [anna, ben] = [await server.account(), await server.account()]
  await server.app.db.write(tx => makeFriends(tx, anna.id, ben.id))
  const [annas, bens] = [await anna.connect(), await ben.connect()]
  expect(await ben.put('/api/user/tags', { tags: ['爬山'] })).toMatchObject({ data: { tags: ['爬山'], maxTags: 5 } })
  await annas.next('onUserProfileChanged')

  await bens.ask('updateSelfUserProfile', { serverExtension: '{"unpinAIUsers":["1"],"old":1}' })
  await annas.next('onUserProfileChanged')
  const forged = JSON.stringify({ old: null, vip: 1, tags: ['a', 'b'], pretty: { hasPretty: true }, prettyNumber: '1', bubbleStyle: 'sky' })
  await bens.ask('updateSelfUserProfile', { name: ' 小本 ', serverExtension: forged })
  const { users } = await annas.next('onUserProfileChanged')
  expect(users[0]?.name).toBe('小本')
  expect(extensionOf(users[0])).toMatchObject({ vip: 0, tags: ['爬山'], bubbleStyle: 'sky', unpinAIUsers: ['1'] })
  for (const key of ['pretty', 'prettyNumber', 'old']) expect(extensionOf(users[0])).not.toHaveProperty(key)

  expect((await bens.request('updateSelfUserProfile', {})).code).toBe(199414)
  for (const [tag, message] of [
    ['赌球', '标签包含敏感词，请修改'],
    ['喜欢爬山的人啊', '标签最多6个字'],
    ['livehouse', undefined],
  ]) {
    expect((await ben.put('/api/user/tags', { tags: [tag] })).message).toBe(message)
  }
  for (const change of [
    { nickname: ' ' },
    { nickname: '\u200b' },
    { nickname: '\u2800' },
    { nickname: '一二三四五六七八九十一' },
    { gender: 3 },
    { birthday: '2026-02-30' },
  ]) {
    expect(await ben.put('/api/user/profile', change)).toMatchObject({ code: ReplyCode.refused })
  }
})

test('only VIPs can send to many people at once, and not to those who refuse it', async () => {
  const [anna, ben] = [await server.account(), await server.account()]
  const annas = await anna.connect()
  const send = async (broadcast: boolean) => (await annas.request('sendMessage', textTo(ben, { broadcast }))).code
  expect(await send(true)).toBe(ImCode.forbidden)
  await server.app.db.write(tx =>
    tx
      .updateTable('users')
      .set({ vipUntil: tx.now + 1000 })
      .where('id', '=', anna.id)
      .execute(),
  )
  expect(await send(true)).toBe(ImCode.ok)
  await ben.put('/api/user/privacy-settings', { rejectFriendBroadcast: 1 })
  expect([await send(true), await send(false)]).toEqual([ImCode.forbidden, ImCode.ok])
})

test("a change of the privacy settings is stored and sent to the account's other devices", async () => {
  const anna = await server.account()
  const device = await anna.connect()
  const read = async () => (await anna.get<PrivacySettings>('/api/user/privacy-settings')).data
  expect(await read()).toEqual({ ...defaultPrivacy, vipActive: false, vipPrivilegesEditable: false })
  await anna.put('/api/user/privacy-settings', { ...defaultPrivacy, phoneSearchEnabled: false, circleAddFriendEnabled: 0, filterAd: 0 })
  expect(await read()).toMatchObject({ phoneSearchEnabled: 0, circleAddFriendEnabled: 0, filterAd: 1 })
  await device.next('onSettingsChanged')
  await anna.put('/api/user/privacy-settings', { forbidAvCall: 1 })
  expect(await read()).toMatchObject({ forbidAvCall: 1, accountSearchEnabled: 1, phoneSearchEnabled: 0 })
  const [user] = await device.ask('getUserList', { accountIds: [anna.id] })
  expect(extensionOf(user)).toMatchObject({ circleAddFriendEnabled: 0, circleAddFriend: false })
})
