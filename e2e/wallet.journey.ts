import { expect, test } from './tovrel.ts'

test('somebody buys Pevo at the cashier, thinks better of it once, and sees where they came from', async ({ person }) => {
  const anna = await person()
  await anna.joinTovrel()
  await anna.tab('个人中心').click()
  await anna.screen.getByRole('button', { name: '我的钱包' }).click()
  await anna.screen.getByRole('radio', { name: '7000' }).click()
  const buy = anna.screen.getByRole('button', { name: '到账 7000 Pevo' })
  await expect(buy).toBeDisabled()
  await anna.screen.getByRole('checkbox').check()
  for (const answer of ['取消付款', '确认付款']) {
    await buy.click()
    await anna.screen.getByRole('radio', { name: '微信' }).click()
    await anna.screen.getByRole('button', { name: '确认付款 ¥68' }).click()
    await anna.screen.getByRole('button', { name: answer }).click()
    await anna.isTold(answer === '取消付款' ? '支付被取消' : '充值到账')
  }
  await expect(anna.screen.getByText('+7000')).toBeVisible()
  await expect(anna.screen.getByText('剩余 7000')).toBeVisible()
})
