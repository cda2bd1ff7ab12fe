import { expect, test } from './tovrel.ts'

test('a new VIP chooses a chat bubble, which their friends see, too', async ({ person, tovrel }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await anna.befriend(ben)
  await anna.tab('个人中心').click()
  const use = async () => {
    await anna.screen.getByRole('button', { name: '个人气泡商城' }).click()
    await anna.screen.getByRole('radio', { name: /胭脂$/ }).click()
    await anna.screen.getByRole('button', { name: '使用该气泡' }).click()
  }
  await use()
  await expect(anna.screen.getByText('开通VIP会员')).toBeVisible()
  await anna.screen.getByRole('button', { name: '取消' }).click()
  await anna.screen.getByRole('button', { name: '返回' }).click()

  await tovrel.admin('vip', anna.phone, '30')
  await expect(anna.screen.getByRole('button', { name: `${anna.name} V` })).toBeVisible()
  await use()
  await anna.waitForToast('气泡已切换')
  await Promise.all([anna.openChatWith(ben), ben.openChatWith(anna)])
  await anna.write('好看吗？')
  const ground = (color: string) => `xpath=ancestor::*[contains(@style, "${color}")]`
  await expect(anna.message('好看吗？').locator(ground('#8c1a3e'))).toBeVisible()
  await expect(ben.message('好看吗？').locator(ground('#fff0f5'))).toBeVisible()
})
