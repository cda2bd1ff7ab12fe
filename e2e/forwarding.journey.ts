import type { Locator } from '@playwright/test'
import type { Person } from './person.ts'
import { expect, test } from './tovrel.ts'

async function pickAllFrom(who: Person, first: Locator): Promise<void> {
  await who.choose('多选', first)
  await expect(who.screen.getByRole('button', { name: '选择消息', pressed: true })).toBeVisible()
  const others = who.screen.getByRole('button', { name: '选择消息', pressed: false })
  while ((await others.count()) > 0) await others.first().click()
}

const send = (who: Person) => who.screen.getByRole('button', { name: '发送', exact: true }).click()

test('a person forwards a chat history, also within another one; offline, the text that they have added stays', async ({ person, tovrel }) => {
  const [anna, ben, carl] = [await person(), await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel(), carl.joinTovrel()])
  await Promise.all([anna.befriend(carl), ben.befriend(carl)])
  await anna.meet(ben)
  await anna.write('周六爬山')
  await expect(ben.message('周六爬山')).toBeVisible()
  await ben.write('几点')
  await expect(anna.message('几点')).toBeVisible()

  await pickAllFrom(anna, anna.message('周六爬山'))
  await anna.screen.getByRole('button', { name: '合并转发' }).click()
  await anna.screen.getByRole('button', { name: carl.name }).click()
  const word = anna.screen.getByLabel('留言')
  await word.fill('一起来')
  const noticed = anna.page.getByText(/连接中|网络不可用/).last()
  tovrel.cut()
  await expect(noticed).toBeVisible()
  await send(anna)
  await anna.waitForToast('当前网络不可用')
  await expect(word).toHaveValue('一起来')
  tovrel.mend()
  await expect(noticed).toBeHidden()
  await send(anna)
  await expect(word).toBeHidden()

  await carl.openChatWith(anna)
  await expect(carl.message('一起来')).toBeVisible()
  const history = carl.screen.getByRole('button', { name: `${ben.name}的消息` })
  await expect(history).toContainText(`${ben.name}：几点`)
  await pickAllFrom(carl, carl.message('一起来'))
  await carl.screen.getByRole('button', { name: '合并转发' }).click()
  await carl.screen.getByRole('button', { name: ben.name }).click()
  await send(carl)

  await ben.openChatWith(carl)
  await ben.screen.getByRole('button', { name: `${anna.name}的消息` }).click()
  await expect(ben.message('一起来')).toBeVisible()
  await ben.screen.getByRole('button', { name: `${ben.name}的消息` }).click()
  await expect(ben.message('周六爬山')).toBeVisible()
})

test('voice messages, stickers and replies are forwarded as one chat history, which the receiver can keep', async ({ person, tovrel }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await anna.befriend(ben)
  await tovrel.admin('real-name', anna.phone, '安娜')
  const { userId } = await ben.ask('GET /api/user/account')
  await anna.ask('POST /api/team/create', { name: '球友', memberAccountIds: [userId] })
  for (const who of [anna, ben]) await who.screen.getByRole('button', { name: /球友/ }).click()

  await anna.screen.getByRole('button', { name: '语音', exact: true }).click()
  await anna.recordVoice(1300)
  await anna.openStickers('心情')
  await anna.screen.getByRole('button', { name: '心情 2', exact: true }).click()
  const [voice, sticker] = [{ name: '播放语音' }, { name: '表情', exact: true }]
  await expect(ben.screen.getByRole('button', sticker).locator('img:last-child')).toBeVisible()
  await ben.choose('回复', ben.screen.getByRole('button', voice))
  await ben.write('我也去')
  await expect(anna.message('我也去')).toBeVisible()
  const answered = { name: `${anna.name} : [语音` }
  await expect(anna.screen.getByRole('button', answered)).toBeVisible()

  await pickAllFrom(anna, anna.message('我也去'))
  await anna.screen.getByRole('button', { name: '合并转发' }).click()
  await anna.screen.getByRole('button', { name: ben.name }).click()
  await send(anna)
  await ben.openChatWith(anna)
  const history = ben.screen.getByRole('button', { name: '球友的消息' })
  await ben.choose('收藏', history)
  await ben.choose('标记', history)
  await history.click()
  await ben.screen.getByRole('button', voice).click()
  await expect(ben.screen.locator('[data-playing]')).toBeVisible()
  await expect(ben.screen.getByRole('button', sticker).locator('img:last-child')).toBeVisible()
  await expect(ben.message('我也去')).toBeVisible()
})
