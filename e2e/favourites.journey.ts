import { expect, test } from './tovrel.ts'

test('a favourite message can be sent to another friend, even after its sender has revoked it', async ({ person }) => {
  const [anna, ben, carl] = [await person(), await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel(), carl.joinTovrel()])
  await anna.meet(ben)
  const hold = (text: string, who = anna) => who.message(text).dispatchEvent('contextmenu')

  await ben.write('早上七点，地铁站B口见')
  await hold('早上七点，地铁站B口见')
  await anna.screen.getByRole('menuitem', { name: '收藏' }).click()
  await anna.waitForToast('已收藏')
  await hold('早上七点，地铁站B口见', ben)
  await ben.screen.getByRole('menuitem', { name: '撤回' }).click()
  await ben.screen.getByRole('button', { name: '撤回' }).click()
  await expect(anna.message('早上七点，地铁站B口见')).toBeHidden()

  await anna.meet(carl)
  await anna.screen.getByRole('button', { name: '更多' }).click()
  await anna.screen.getByRole('button', { name: '收藏夹' }).click()
  await expect(anna.screen.getByRole('article')).toContainText(ben.name)
  await anna.screen.getByRole('button', { name: '发送' }).click()
  await anna.waitForToast('转发好了')
  await expect(carl.message('早上七点，地铁站B口见')).toBeVisible()
  await expect(anna.message('早上七点，地铁站B口见')).toBeVisible()

  await anna.screen.getByRole('button', { name: '返回' }).click()
  await anna.tab('个人中心').click()
  await anna.screen.getByRole('button', { name: '收藏夹' }).click()
  await anna.screen.getByRole('article').dispatchEvent('contextmenu')
  await anna.screen.getByRole('button', { name: '删除' }).click()
  await anna.screen.getByRole('button', { name: '删除' }).click()
  await expect(anna.message('还没有收藏')).toBeVisible()
})

test('a text with a blocked word stays in the text field, and the person reads why', async ({ person }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await anna.meet(ben)
  // Retries until the app has loaded the list of blocked words. Before that, only the server refuses the text.
  await expect(async () => {
    await anna.write('周末一起赌球')
    expect(await anna.page.evaluate(() => shownToasts.at(-1))).toContain('网络赌博违法，而且十赌九骗')
  }).toPass()
  await expect(anna.screen.getByRole('textbox')).toHaveValue('周末一起赌球')
  await anna.write('周末一起打球')
  await expect(ben.message('周末一起打球')).toBeVisible()
})
