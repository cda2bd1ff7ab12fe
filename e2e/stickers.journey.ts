import type { Person } from './person.ts'
import { expect, test } from './tovrel.ts'

/** The stickers in the chat. Until one has loaded, a still picture precedes it. */
const stickersOf = (person: Person) => person.screen.getByRole('button', { name: '表情', exact: true }).locator('img:last-child')

test('a friend saves a sticker that they have received, sends it back, and opens a contact card', async ({ person }) => {
  const [anna, ben, cleo] = [await person(), await person(), await person()]
  await Promise.all([anna, ben, cleo].map(who => who.joinTovrel()))
  await anna.befriend(cleo)
  await anna.meet(ben)

  await anna.openStickers('心情')
  await anna.screen.getByRole('button', { name: '心情 2', exact: true }).click()
  const received = stickersOf(ben)
  await expect(received).toBeVisible()
  expect(await received.evaluate((image: HTMLImageElement) => image.decode().then(() => image.naturalWidth))).toBeGreaterThan(0)

  await received.click({ button: 'right' })
  await ben.screen.getByText('添加表情').click()
  await ben.openStickers('自定义表情')
  const own = ben.screen.getByRole('button', { name: '自定义表情 1' })
  await own.click()
  await expect(stickersOf(anna)).toHaveCount(2)
  await own.click({ button: 'right' })
  await ben.screen.getByRole('button', { name: '删除' }).click()
  await expect(ben.screen.getByText('暂无自定义表情')).toBeVisible()

  await anna.screen.getByRole('button', { name: '更多' }).click()
  await anna.screen.getByRole('button', { name: '电子名片' }).click()
  await anna.screen.getByRole('button', { name: cleo.name }).click()
  await anna.screen.getByRole('button', { name: '确定' }).click()
  // A slow tap opens the contact card, although its start closes the sticker panel, which moves the messages.
  await ben.screen.getByRole('button', { name: cleo.name }).click({ delay: 150 })
  await expect(ben.screen.getByRole('button', { name: '添加好友' })).toBeVisible()
})
