import { expect, test } from './tovrel.ts'

test('a person earns Pevo by checking in and by a post, and gets a card that completes their other tasks', async ({ person }) => {
  const anna = await person()
  await anna.joinTovrel()
  const button = (name: string) => anna.screen.getByRole('button', { name, exact: true })
  await anna.tab('社区').click()
  await expect(anna.screen.getByRole('article').first()).toBeVisible()
  await anna.tab('个人中心').click()
  await anna.screen.getByRole('button', { name: '福利专区' }).click()
  await button('立即签到').click()
  await expect(anna.screen.getByText('获得 5 Pevo')).toBeVisible()
  await button('知道了').click()
  await expect(button('今日已签')).toBeDisabled()

  await button('去参与').first().click()
  await anna.screen.getByRole('textbox').fill('山顶的风很好听')
  await button('发表').click()
  await button('确认发表').click()
  await button('拒绝').click()
  await expect(anna.screen.getByText('10 Pevo + 30经验')).toBeVisible()

  await anna.screen.getByRole('button', { name: '自动任务卡' }).click()
  await anna.screen.getByRole('radio', { name: '轻量版' }).click()
  await anna.screen.getByRole('checkbox').check()
  await button('马上开通').click()
  await button('免费领取').click()
  await anna.waitForToast('开通好啦')
  await expect(anna.screen.getByText('已生效 · 到期')).toBeVisible()
  await expect(anna.screen.getByRole('radio')).toHaveCount(2)

  for (let page = 0; page < 2; page++) await button('返回').click()
  await anna.screen.getByRole('button', { name: /^Pevo/ }).click()
  for (const coins of ['+5', '+9']) await expect(anna.screen.getByText(coins, { exact: true }).first()).toBeVisible()

  await button('返回').click()
  await anna.tab('社区').click()
  await expect(anna.message('山顶的风很好听')).toBeVisible()
})
