import { expect, test } from './tovrel.ts'

test('a VIP sends a broadcast to all friends; a blocked friend sees that they cannot write, until they are unblocked', async ({ person, tovrel }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await anna.meet(ben)
  await tovrel.admin('vip', anna.phone, '30')

  await anna.screen.getByRole('button', { name: '返回' }).click()
  await anna.tab('联系人').click()
  await anna.screen.getByRole('button', { name: '群发助手' }).click()
  await anna.screen.getByLabel('消息内容').fill('周六一起去爬山吗？')
  await anna.screen.getByRole('button', { name: '下一步' }).click()
  await anna.screen.getByRole('button', { name: '全选' }).click()
  await anna.screen.getByRole('button', { name: '发送(1)' }).click()
  await anna.waitForToast('群发成功，已发送给 1 位联系人')
  await expect(ben.message('周六一起去爬山吗？')).toBeVisible()

  await anna.tab('个人中心').click()
  await anna.screen.getByRole('button', { name: '系统设置' }).click()
  await anna.screen.getByRole('button', { name: '黑名单管理' }).click()
  await anna.screen.getByRole('button', { name: '添加黑名单' }).click()
  await anna.screen.getByRole('button', { name: ben.name }).click()
  await anna.screen.getByRole('button', { name: '确定(1)' }).click()
  await expect(anna.screen.getByText(ben.name)).toBeVisible()
  await ben.write('好啊')
  await expect(ben.message('对方已将您拉黑，消息发送失败')).toBeVisible()

  await anna.screen.getByRole('button', { name: '解除' }).click()
  await anna.screen.getByRole('button', { name: '解除' }).click()
  await expect(anna.screen.getByText('暂无黑名单')).toBeVisible()
  await ben.write('几点出发？')
  await anna.openChatWith(ben)
  await expect(anna.message('几点出发？')).toBeVisible()
  await expect(anna.message('好啊')).toHaveCount(0)
})

test('a former friend can still write until they are blocked, and then sees the other person as offline', async ({ person }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await anna.meet(ben)
  const { userId } = await ben.ask('GET /api/user/account')
  await anna.ask('POST /api/friend/delete', { friendAccountId: userId })
  await ben.write('你删我？')
  await expect(anna.message('你删我？')).toBeVisible()
  await expect(ben.message('[在线]')).toBeVisible()

  await anna.screen.getByRole('button', { name: '设置' }).click()
  await anna.screen.getByRole('button', { name: ben.name }).click()
  await anna.screen.getByRole('button', { name: '更多' }).click()
  await anna.screen.getByRole('button', { name: '加入黑名单' }).click()
  await anna.waitForToast('已加入黑名单')
  await expect(ben.message('[离线]')).toBeVisible()
  await ben.write('说话啊')
  await expect(ben.message('对方已将您拉黑，消息发送失败')).toBeVisible()
})
