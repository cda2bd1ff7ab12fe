import { expect, test } from './tovrel.ts'

test('voice messages play one after another, and stay marked as played', async ({ person }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await anna.meet(ben)
  await anna.screen.getByRole('button', { name: '语音', exact: true }).click()
  await anna.recordVoice(1300)
  await anna.recordVoice(1300, 80)
  await anna.recordVoice(2300)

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
