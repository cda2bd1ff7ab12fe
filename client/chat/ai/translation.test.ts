import { expect, test, vi } from 'vitest'
import type { AiCall } from '#common/im/operations.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import { languages, Translation } from './translation.ts'

vi.mock('#ui/toast.tsx', () => ({ showAppToast: vi.fn() }))

function setUp(code = 0) {
  const asked: AiCall[] = []
  const im = fakeIm({ answers: { proxyAIModelCall: call => ({ code: asked.push(call) && code }) } })
  const translation = new Translation(im)
  translation.open()
  const answer = (index: number, msg: string, code = 200) => im.tell('onAIProxyResponse', { code, requestId: asked[index]?.requestId ?? '', msg })
  return { translation, asked, answer }
}

test('only the latest translation is shown, in the chosen language', async () => {
  const { translation, asked, answer } = setUp()
  await translation.translate('早上好')
  translation.choose(languages[1] as (typeof languages)[0])
  await translation.translate('晚上好')
  expect(asked.map(({ promptVariables }) => promptVariables?.Language)).toEqual(['英', '日'])
  answer(0, 'Good morning')
  expect(translation).toMatchObject({ isBusy: true, result: '' })
  answer(1, 'こんばんは ')
  expect(translation).toMatchObject({ isBusy: false, result: 'こんばんは' })

  expect([translation.language, setUp().translation.language]).toEqual([languages[1], languages[1]])
  expect(languages).toContain(translation.language)
})

test.each([
  ['an empty draft', ' ', 0],
  ['a refused request', '早', 416],
  ['a failure of the AI model', '早', 0],
])('the user can translate again after %s', async (_, text, code) => {
  const { translation, asked, answer } = setUp(code)
  await translation.translate(text)
  if (asked.length > 0) answer(0, '', 189308)
  expect(translation).toMatchObject({ isBusy: false, result: '' })
})
