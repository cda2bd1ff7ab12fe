import { afterAll, beforeAll, expect, test } from 'vitest'
import { startTestServer, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const family = '👨‍👩‍👧‍👦'

test.each([
  [{ nickname: ' ' }, '请填写昵称', 'Please enter your name'],
  [{ nickname: `${family}二三四五六七八九十` }, undefined, undefined],
  [{ nickname: `${family}二三四五六七八九十一` }, '昵称最多10个字', 'Please use at most 10 characters for your name'],
  [{ nickname: '官方客服' }, '昵称包含敏感词，请修改', 'Please change your name: some words are not allowed'],
  [{ signature: ' ' }, undefined, undefined],
  [{ gender: 3 }, '参数错误: gender', 'Parameter error: gender'],
])('a profile change to %j gets the error message: %s', async (change, chinese, english) => {
  const [anna, ben] = [await server.account(), await server.account()]
  ben.language = 'en'
  const answers = [await anna.put('/api/user/profile', change), await ben.put('/api/user/profile', change)]
  expect(answers.map(({ message }) => message)).toEqual([chinese, english])
})
