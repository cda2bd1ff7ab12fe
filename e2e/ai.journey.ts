import { type ModelRequest, startModel } from '#server/ai/testing.ts'
import { expect, test } from './tovrel.ts'

test('a person stops the answer of an AI user, gets a new one, and lets it translate a message to a friend', async ({ tovrel, person }) => {
  let answer: (asked: ModelRequest) => void = ({ say }) => say('Let me **think')
  const model = await startModel(asked => answer(asked))
  await tovrel.kill()
  tovrel.settings = { AI_URL: model.service.url, AI_MODEL: model.service.model }
  await tovrel.start()
  const [anna, ben] = [await person(), await person()]
  await anna.joinTovrel()

  await anna.screen.getByRole('button', { name: 'Tovi' }).click()
  await anna.screen.getByRole('button', { name: '新对话' }).click()
  await expect(anna.screen.getByText('你好，我是 Tovi')).toBeVisible()
  await anna.write('去哪儿爬山？')
  await expect(anna.screen.getByText('Let me')).toBeVisible()
  answer = ({ say, end }) => {
    say('**香山**，人少')
    end()
  }
  await anna.screen.getByRole('button', { name: '停止回答' }).click()
  await anna.screen.getByRole('button', { name: '重新回答' }).click()
  await expect(anna.screen.locator('strong', { hasText: '香山' })).toBeVisible()
  await anna.screen.getByRole('button', { name: '返回' }).click()
  await expect(anna.screen.getByRole('button', { name: '去哪儿爬山？' })).toContainText('香山，人少')

  answer = ({ say, end }) => {
    say('See you at eight')
    end()
  }
  await ben.joinTovrel()
  await anna.meet(ben)
  await anna.screen.getByRole('button', { name: '更多' }).click()
  await anna.screen.getByRole('button', { name: '翻译' }).click()
  await anna.screen.getByRole('textbox').fill('八点见')
  await anna.screen.getByRole('button', { name: 'AI处理' }).click()
  await anna.screen.getByRole('button', { name: '使用↓' }).click()
  await anna.screen.getByRole('button', { name: '发送', exact: true }).click()
  await expect(ben.message('See you at eight')).toBeVisible()
  model.stop()
})
