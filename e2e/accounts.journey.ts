import { password } from './person.ts'
import { expect, test } from './tovrel.ts'

test('a new person reads what they agree to, registers, and stays signed in until they sign out', async ({ person }) => {
  const anna = await person()
  await anna.open()
  await anna.page.getByRole('button', { name: '《Tovrel隐私政策》' }).click()
  await expect(anna.screen.getByRole('heading', { name: /隐私政策/ })).toBeVisible()
  await anna.screen.getByRole('button', { name: '返回' }).click()
  await anna.agree()
  await anna.register()
  await anna.signIn()
  await expect(anna.tab('聊天')).toBeVisible()

  await anna.page.reload()
  await anna.tab('个人中心').click()
  await expect(anna.screen.getByText(anna.name)).toBeVisible()
  await anna.screen.getByRole('button', { name: '退出该账号' }).click()
  await anna.screen.getByRole('button', { name: /确定|退出/ }).click()
  await expect(anna.screen.getByRole('button', { name: '马上登录' })).toBeVisible()
  await anna.page.reload()
  await expect(anna.screen.getByRole('button', { name: '马上登录' })).toBeVisible()
})

test('signing in on a second phone ends the session on the first, and a code does as well as a password', async ({ person }) => {
  const anna = await person()
  await anna.joinTovrel()
  const again = await person(anna.phone)
  await again.open()
  await again.agree()
  await again.screen.getByRole('tab', { name: '手机登录' }).click()
  await again.proveMyPhone()
  await again.screen.getByRole('button', { name: '马上登录' }).click()
  await expect(again.tab('聊天')).toBeVisible()
  await expect(anna.page.getByText('账号已在别的设备登录，请重新登录')).toBeVisible()
  await expect(anna.screen.getByRole('button', { name: '马上登录' })).toBeVisible()
})

test('a wrong password says so and keeps what was typed', async ({ person }) => {
  const anna = await person()
  await anna.open()
  await anna.agree()
  await anna.screen.getByLabel('账号', { exact: true }).fill('13900000000')
  await anna.screen.getByLabel('密码', { exact: true }).fill(password)
  await anna.screen.getByRole('checkbox').click()
  await anna.screen.getByRole('button', { name: '马上登录' }).click()
  await expect(anna.page.getByRole('status')).toContainText('密码')
  await expect(anna.screen.getByLabel('账号', { exact: true })).toHaveValue('13900000000')
})
