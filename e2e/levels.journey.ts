import { expect, test } from './tovrel.ts'

test('a person sees their level rise while the page is open, and their place in the ranking', async ({ person, tovrel }) => {
  const anna = await person()
  await anna.joinTovrel()
  await anna.tab('个人中心').click()
  await anna.screen.getByRole('button', { name: 'Tovrel等级' }).click()
  await expect(anna.screen.getByText('0 / 100 经验值')).toBeVisible()
  await tovrel.admin('level', anna.phone, '12')
  await expect(anna.screen.getByText('6600 / 7800 经验值')).toBeVisible()
  await anna.screen.getByRole('button', { name: '流水记录' }).click()
  await expect(anna.screen.getByText('+6600')).toBeVisible()

  await anna.screen.getByRole('button', { name: '返回' }).click()
  await anna.screen.getByRole('button', { name: '返回' }).click()
  await anna.screen.getByRole('button', { name: '全球排行榜' }).click()
  await anna.screen.getByRole('radio', { name: '总排行' }).click()
  await expect(anna.screen.getByText('我的排名')).toContainText(/第\d+名/)
  await expect(anna.screen.getByRole('button', { name: anna.name })).toContainText('Lv.12')
})
