import { expect, test } from './tovrel.ts'

test('a person finds an answer in the help, chats with customer service, and gets a reply to their feedback', async ({ person, tovrel }) => {
  const [anna, agent] = [await person(), await person()]
  const [, account = '', password = ''] = /account (\S+) and the password (\S+)/.exec(await tovrel.admin('agent', 'Tovrel客服')) ?? []
  await Promise.all([anna.joinTovrel(), agent.open()])
  await agent.agree()
  await agent.screen.getByLabel('账号', { exact: true }).fill(account)
  await agent.screen.getByLabel('密码', { exact: true }).fill(password)
  await agent.screen.getByRole('checkbox').check()
  await agent.screen.getByRole('button', { name: '马上登录' }).click()
  await agent.tab('聊天').waitFor()

  await anna.tab('个人中心').click()
  await anna.screen.getByRole('button', { name: '客服中心' }).click()
  await expect(anna.screen.getByText(/^在线 · 服务时间/)).toBeVisible()
  await anna.screen.getByRole('button', { name: '撤回' }).click()
  await expect(anna.screen.frameLocator('iframe').getByText('两分钟')).toBeVisible()

  await anna.screen.getByRole('button', { name: '人工服务' }).click()
  await anna.write('充值没到账')
  await agent.screen.getByRole('button', { name: anna.name }).click()
  await expect(agent.message('充值没到账')).toBeVisible()
  await agent.write('已经补上了')
  await expect(anna.message('已经补上了')).toBeVisible()

  await anna.screen.getByRole('button', { name: '返回' }).click()
  await anna.screen.getByRole('button', { name: '反馈问题' }).click()
  await anna.screen.getByLabel('问题描述').fill('想要更大的表情')
  const chooser = anna.page.waitForEvent('filechooser')
  await anna.screen.getByRole('button', { name: '添加图片' }).click()
  await (await chooser).setFiles('client/public/icon-192.png')
  await anna.screen.getByRole('button', { name: '发送反馈' }).click()
  await anna.screen.getByRole('button', { name: '完成' }).click()

  const feedback = await tovrel.admin('feedback')
  expect(feedback).toMatch(/想要更大的表情\n.*\/files\/feedback\//)
  await tovrel.admin('feedback', feedback.split(' ')[0] ?? '', '下个版本就有')
  await anna.screen.getByRole('button', { name: '人工服务' }).click()
  await expect(anna.screen.getByText(/想要更大的表情.*下个版本就有/s)).toBeVisible()
})
