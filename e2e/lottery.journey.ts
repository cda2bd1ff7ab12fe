import { expect, test } from './tovrel.ts'

/** All eight prizes are mugs, so each draw wins one. */
const prizes = {
  isOpen: true,
  title: ['幸运九宫格', 'Lucky nine'],
  tip: ['', ''],
  cost: 10,
  prizes: [...'12345678'].map(id => ({ id, type: 'PHYSICAL', name: ['马克杯', 'Mug'], worth: 10, weight: 1 })),
}

/** This code runs in the server's process before the server starts. It replaces the content of the operator's prizes.json. */
const replacePrizesFile = `
  import fs from 'node:fs'
  import { syncBuiltinESMExports } from 'node:module'
  const { readFileSync } = fs
  fs.readFileSync = (place, ...how) => String(place).endsWith('prizes.json') ? ${JSON.stringify(JSON.stringify(prizes))} : readFileSync(place, ...how)
  syncBuiltinESMExports()`

test('a person wins a mug, enters their address from the chat, and can track the parcel as soon as it is shipped', async ({ person, tovrel }) => {
  await tovrel.kill()
  tovrel.settings = { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(replacePrizesFile)}` }
  await tovrel.start()
  const anna = await person()
  await anna.joinTovrel()
  await anna.page.emulateMedia({ reducedMotion: 'reduce' })
  await anna.tab('个人中心').click()
  await anna.screen.getByRole('button', { name: '抽奖', exact: true }).click()
  await anna.screen.getByRole('button', { name: '免费抽奖' }).click()
  await expect(anna.screen.getByText('恭喜获得实物奖品！')).toBeVisible()
  await anna.screen.getByRole('button', { name: '开心收下' }).click()
  await anna.screen.getByRole('button', { name: '返回' }).click()

  await anna.tab('聊天').click()
  await anna.screen.getByRole('button', { name: '系统消息' }).click()
  await expect(anna.screen.getByText('系统消息不接收回复')).toBeVisible()
  const giveAddress = anna.screen.getByRole('button', { name: '填写收货地址' })
  await giveAddress.click()
  await anna.screen.getByLabel('收件人').fill('安娜')
  await anna.screen.getByLabel('手机号').fill(anna.phone)
  await anna.screen.getByLabel('详细地址').fill('文三路 1 号')
  await anna.screen.getByLabel('所在地区').click()
  await anna.screen.getByRole('button', { name: '确定' }).click()
  await anna.screen.getByRole('button', { name: '提交地址' }).click()
  await anna.waitForToast('地址已提交，等待发货')
  await expect(anna.screen.getByText('马克杯')).toBeVisible()
  await expect(giveAddress).toBeHidden()

  const toShip = await tovrel.admin('prizes-to-ship')
  expect(toShip).toContain('文三路 1 号')
  await anna.screen.getByRole('button', { name: '返回' }).click()
  await anna.tab('个人中心').click()
  await anna.screen.getByRole('button', { name: '抽奖', exact: true }).click()
  await anna.screen.getByRole('button', { name: '抽奖记录' }).click()
  await anna.screen.getByRole('button', { name: '马克杯' }).click()
  await expect(anna.screen.getByText('文三路 1 号')).toBeVisible()
  await tovrel.admin('ship-prize', /\d+/.exec(toShip)?.[0] ?? '', 'SF1234567890', '顺丰速运')
  await expect(anna.screen.getByText('SF1234567890')).toBeVisible()

  for (const _ of ['抽奖记录', '抽奖', '个人中心']) await anna.screen.getByRole('button', { name: '返回' }).click()
  await anna.tab('聊天').click()
  await anna.screen.getByRole('button', { name: /你的奖品已发货/ }).click()
  await anna.screen.getByRole('button', { name: '查看奖品' }).click()
  await expect(anna.screen.getByText('SF1234567890')).toBeVisible()
})
