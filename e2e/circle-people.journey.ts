import type { Person } from './person.ts'
import { expect, test } from './tovrel.ts'

const tap = (who: Person, name: string | RegExp) => who.screen.getByRole('button', { name, exact: true }).click()

test("a person finds a friend through a post, reports another post, and reads the operator's decision", async ({ person, tovrel }) => {
  const [anna, ben] = [await person(), await person()]
  await ben.joinTovrel()
  for (const content of ['山顶的日出', '加我微信，日赚三千']) {
    const settings = { visibility: 'SQUARE', commentPerm: 'ALL', forbidDownload: 0, forbidShare: 0 } as const
    await ben.ask('POST /api/circle/posts', { content, mediaList: [], mentionAccounts: [], ...settings })
  }

  await anna.joinTovrel()
  await anna.tab('社区').click()
  const card = (content: string) => anna.screen.getByRole('article').filter({ hasText: content })
  await card('山顶的日出').getByRole('button', { name: '查看动态' }).click()
  await expect(anna.screen.getByRole('heading', { name: '动态全文' })).toBeVisible()
  await card('山顶的日出').getByRole('button', { name: '点赞' }).click()
  await card('山顶的日出').getByRole('button', { name: ben.name }).click()
  await tap(anna, '加好友')
  await tap(anna, '名片')
  await expect(anna.screen.getByRole('button', { name: '等待对方验证' })).toBeDisabled()
  await tap(anna, '返回')
  await ben.tab('联系人').click()
  await ben.screen.getByRole('button', { name: /验证消息/ }).click()
  await tap(ben, '同意')
  await expect(anna.screen.getByRole('button', { name: '发私信' })).toBeVisible()

  await card('日赚三千').getByRole('button', { name: '更多' }).click()
  await tap(anna, '举报')
  await anna.screen.getByRole('radio', { name: '垃圾广告' }).click()
  await tap(anna, '提交')
  await expect(anna.screen.getByRole('alert')).toHaveText('请选择原因并填写说明')
  await anna.screen.getByLabel('补充说明').fill('到处发')
  await tap(anna, '提交')
  await anna.waitForToast('已提交举报')
  const [number = ''] = /^\d+/.exec(await tovrel.admin('reports')) ?? []
  await tovrel.admin('report', number, 'accept', '7', '已删除')

  await tap(anna, '返回')
  await tap(anna, '返回')
  await tap(anna, '我的足迹')
  await anna.screen.getByRole('tab', { name: '点赞' }).click()
  await card('山顶的日出').getByRole('button', { name: '点赞' }).click()
  await expect(anna.screen.getByText('还没有点过赞')).toBeVisible()
  await tap(anna, '更多记录')
  await tap(anna, '我的举报')
  for (const text of ['举报成立', '已删除', '禁言 7 天', '这条动态已被删除，或暂时无法查看']) await expect(card('垃圾广告')).toContainText(text)
})
