import { expect, test } from './tovrel.ts'

test.use({ timezoneId: 'Europe/London' })

test('a person abroad who deletes their account reads how to undo that, and does so by signing in with a new password', async ({
  person,
  tovrel,
}) => {
  const anna = await person()
  await anna.joinTovrel()
  const tap = (name: string) => anna.screen.getByRole('button', { name }).click()
  await anna.tab('个人中心').click()
  await tap('账号安全')
  await tap('重设登录密码')
  await anna.screen.getByRole('radio', { name: '用验证码修改' }).click()
  await anna.screen.getByLabel('新的密码').fill('New456')
  await anna.screen.getByLabel('确认新密码').fill('New456')
  await tap('发送验证码')
  await anna.screen.getByLabel('验证码').fill(await tovrel.code(anna.phone))
  await tap('确认更改')
  await tap('完成')

  await tap('账号注销')
  await tap('提交注销申请')
  await tap('我确定注销')
  await expect(anna.screen.getByText('（北京时间） 之前重新登录，就可以撤销注销')).toBeVisible()
  await tap('知道了')
  await anna.signIn()
  await anna.waitForToast('账号或密码不正确')
  await anna.screen.getByLabel('密码', { exact: true }).fill('New456')
  await tap('马上登录')
  await tap('撤销注销')
  await expect(anna.tab('聊天')).toBeVisible()
})
