import type { Person } from './person.ts'
import { expect, test } from './tovrel.ts'

async function pickAllFrom(who: Person, first: string): Promise<void> {
  await who.message(first).click({ button: 'right' })
  await who.screen.getByRole('menuitem', { name: '多选' }).click()
  const others = who.screen.getByRole('button', { name: '选择消息', pressed: false })
  while ((await others.count()) > 0) await others.first().click()
}

const send = (who: Person) => who.screen.getByRole('button', { name: '发送', exact: true }).click()

test('what two people said is forwarded as one history, also within another, and nothing is lost without a network', async ({ person, tovrel }) => {
  const [anna, ben, carl] = [await person(), await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel(), carl.joinTovrel()])
  await Promise.all([anna.befriend(carl), ben.befriend(carl)])
  await anna.meet(ben)
  await anna.write('周六爬山')
  await expect(ben.message('周六爬山')).toBeVisible()
  await ben.write('几点')
  await expect(anna.message('几点')).toBeVisible()

  await pickAllFrom(anna, '周六爬山')
  await anna.screen.getByRole('button', { name: '合并转发' }).click()
  await anna.screen.getByRole('button', { name: carl.name }).click()
  const word = anna.screen.getByLabel('留言')
  await word.fill('一起来')
  tovrel.cut()
  await expect(async () => {
    await send(anna)
    await expect(anna.page.getByText('当前网络不可用')).toBeVisible({ timeout: 500 })
  }).toPass()
  await expect(word).toHaveValue('一起来')
  tovrel.mend()
  await expect(async () => {
    if (await word.isVisible()) await send(anna)
    await expect(word).toBeHidden({ timeout: 500 })
  }).toPass()

  await carl.openChatWith(anna)
  await expect(carl.message('一起来')).toBeVisible()
  const history = carl.screen.getByRole('button', { name: `${ben.name}的消息` })
  await expect(history).toContainText(`${ben.name}：几点`)
  await pickAllFrom(carl, '一起来')
  await carl.screen.getByRole('button', { name: '合并转发' }).click()
  await carl.screen.getByRole('button', { name: ben.name }).click()
  await send(carl)

  await ben.openChatWith(carl)
  await ben.screen.getByRole('button', { name: `${anna.name}的消息` }).click()
  await expect(ben.message('一起来')).toBeVisible()
  await ben.screen.getByRole('button', { name: `${ben.name}的消息` }).click()
  await expect(ben.message('周六爬山')).toBeVisible()
})
