import type { Person } from './person.ts'
import { expect, test } from './tovrel.ts'

/** Holds the button as long, and lifts the finger there or `aside` of it. */
async function speak({ page, screen }: Person, ms: number, aside = 0) {
  const button = await screen.getByRole('button', { name: '按住说话' }).boundingBox()
  if (!button) throw new Error('There is no button to hold')
  const [x, y] = [button.x + button.width / 2, button.y + button.height / 2]
  await page.mouse.move(x, y)
  await page.mouse.down()
  await expect(screen.getByText('松开发送，按住滑到空白区域取消')).toBeVisible()
  await page.waitForTimeout(ms)
  await page.mouse.move(x, y - aside)
  await page.mouse.up()
}

test('what somebody says is heard, one message after the other, and stays heard', async ({ person }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await anna.meet(ben)
  await anna.screen.getByRole('button', { name: '语音', exact: true }).click()
  await speak(anna, 1300)
  await speak(anna, 1300, 80)
  await speak(anna, 2300)

  const voices = ben.screen.getByRole('button', { name: '播放语音' })
  await expect(voices).toHaveText([/^\ds$/, /^\ds$/])
  const unheard = ben.screen.locator('[data-unheard]')
  await expect(unheard).toHaveCount(2)
  await voices.first().click()
  await expect(voices.last()).toHaveAttribute('data-playing')
  await expect(unheard).toHaveCount(0)
  await expect(ben.screen.locator('[data-playing]')).toHaveCount(0)
  await ben.page.reload()
  await expect(voices).toHaveCount(2)
  await expect(unheard).toHaveCount(0)
})
