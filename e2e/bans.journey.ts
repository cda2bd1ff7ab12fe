import { expect, test } from './tovrel.ts'

test('the owner of a banned team appeals, and the members can write there again', async ({ person, tovrel }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  const { userId } = await ben.ask('GET /api/user/account')
  await tovrel.admin('real-name', anna.phone, '安娜')
  const { teamId } = await anna.ask('POST /api/team/create', { name: '球友', memberAccountIds: [userId] })
  await tovrel.admin('ban-team', teamId, '7', '广告')

  const team = (of: typeof anna) => of.screen.getByRole('button', { name: /球友/ })
  await expect(team(ben)).toContainText('封禁')
  await team(ben).click()
  await ben.waitForToast('仅群主可发起申诉')
  await team(anna).click()
  await expect(anna.screen.getByText('封禁原因：广告')).toBeVisible()
  await anna.screen.getByRole('radio', { name: '误封' }).click()
  await anna.screen.getByLabel('申诉说明').fill('我们只聊球')
  await anna.screen.getByRole('button', { name: '递交申诉' }).click()
  await anna.screen.getByRole('button', { name: '明白' }).click()
  await team(anna).click()
  await anna.screen.getByRole('button', { name: '我的申诉' }).click()
  await expect(anna.screen.getByText('等待审核')).toBeVisible()

  const [, number = ''] = /^(\d+) .*球友/.exec(await tovrel.admin('team-appeals')) ?? []
  await tovrel.admin('team-appeal', number, 'accept')
  await expect(team(ben)).not.toContainText('封禁')
  await team(ben).click()
  await ben.write('又能说话了')
  await expect(ben.message('又能说话了')).toBeVisible()
})

test('a banned account is signed out, and reads why when it signs in', async ({ person, tovrel }) => {
  const anna = await person()
  await anna.joinTovrel()
  await tovrel.admin('ban', anna.phone, '3', 'spam', '发布', '广告')
  await anna.waitForToast('账号暂时不能使用')
  await anna.signIn()
  await expect(anna.screen.getByText('原因：发布 广告')).toBeVisible()
  await anna.screen.getByRole('button', { name: '明白' }).click()
  await tovrel.admin('unban', anna.phone)
  await anna.screen.getByRole('button', { name: '马上登录' }).click()
  await expect(anna.tab('聊天')).toBeVisible()
})
