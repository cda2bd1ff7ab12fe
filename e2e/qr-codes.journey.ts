import type { Locator } from '@playwright/test'
import { Person } from './person.ts'
import { expect, test } from './tovrel.ts'

/** Takes a screenshot of the QR code, and lets the app read it from the album. */
async function scan(by: Person, code: Locator): Promise<void> {
  const buffer = await code.screenshot()
  await by.screen.getByRole('button', { name: '更多' }).click()
  await by.screen.getByRole('button', { name: '扫一扫' }).click()
  const picker = by.page.waitForEvent('filechooser')
  await by.screen.getByRole('button', { name: '相册' }).click()
  await (await picker).setFiles({ name: 'code.png', mimeType: 'image/png', buffer })
}

test('a person finds another one by their QR code', async ({ person }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await ben.tab('个人中心').click()
  await ben.screen.getByRole('button', { name: '扫码加我' }).click()
  await scan(anna, ben.screen.getByRole('img', { name: '扫码加我' }))
  await expect(anna.screen.getByRole('heading', { name: ben.name })).toBeVisible()
  await expect(anna.screen.getByRole('button', { name: '添加好友' })).toBeVisible()
})

test('a person joins a new team by its QR code', async ({ person, tovrel }) => {
  const [anna, ben, carl] = [await person(), await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel(), carl.joinTovrel()])
  await tovrel.admin('real-name', ben.phone, '本')
  await ben.befriend(carl)
  await ben.screen.getByRole('button', { name: '更多' }).click()
  await ben.screen.getByRole('button', { name: '创建高级群' }).click()
  await ben.screen.getByRole('button', { name: carl.name }).click()
  await ben.screen.getByRole('button', { name: '确定(1)' }).click()
  await ben.screen.getByRole('button', { name: '设置' }).click()
  await ben.screen.getByRole('button', { name: '群二维码' }).click()
  await scan(anna, ben.screen.getByRole('img', { name: '群二维码' }))
  await anna.screen.getByRole('button', { name: '申请加入群组' }).click()
  await anna.write('我来了')
  await expect(carl.screen.getByText(/我来了/)).toBeVisible()
})

test('a person signs in on a computer by a QR code that they confirm on their phone, which stays signed in', async ({ person, tovrel, browser }) => {
  const anna = await person()
  await anna.joinTovrel()
  const context = await browser.newContext({ viewport: { width: 1280, height: 800 }, isMobile: false, hasTouch: false })
  const computer = new Person(await context.newPage(), tovrel, anna.phone)
  await computer.open()
  await computer.agree()
  await computer.screen.getByRole('radio', { name: '扫码登录' }).click()
  await scan(anna, computer.screen.getByRole('img', { name: '扫码登录' }))
  await expect(computer.screen.getByText('请在手机上确认登录')).toBeVisible()
  await anna.screen.getByRole('button', { name: '确认登录' }).click()
  await expect(computer.tab('聊天')).toBeVisible()
  await expect(anna.tab('聊天')).toBeVisible()
})
