import type { Socket } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { newDataDir, startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'
import { type ModelRequest, startModel } from './testing.ts'

async function speakTo(server: TestServer, speaker: TestAccount, recording = 'a recording') {
  const body = new FormData()
  body.append('file', new Blob([recording]), 'speech.webm')
  const headers = { authorization: `Bearer ${speaker.token}` }
  const response = await fetch(`${server.address}/api/upload/voice-to-text`, { method: 'POST', body, headers })
  return response.json()
}

/** Whether the app offers speech recognition. */
async function isOffered({ address }: TestServer): Promise<unknown> {
  const { data } = await (await fetch(`${address}/api/common/config`)).json()
  return data.features.voiceToText
}

test('a VIP gets the text of a recording; without VIP, or if the recognition fails, the response gives the reason', async () => {
  const asked: ModelRequest[] = []
  const { service, stop } = await startModel(question => {
    asked.push(question)
    if (asked.length === 1) question.write('{"text":" 晚上见 "}')
    question.end(500)
  })
  onTestFinished(stop)
  const server = await startTestServer(newDataDir(), undefined, { speech: service })
  onTestFinished(() => server.close())
  const anna = await server.account({ vipUntil: server.clock.now() + 1000 })

  expect(await isOffered(server)).toBe(true)
  expect(await speakTo(server, anna)).toEqual({ code: 0, data: '晚上见' })
  expect(asked[0]).toMatchObject({ path: '/v1/audio/transcriptions', authorization: 'Bearer secret' })
  for (const part of ['a recording', 'filename="speech.webm"', 'small']) expect(asked[0]?.body).toContain(part)
  expect(await speakTo(server, anna)).toMatchObject({ message: '语音识别失败' })
  expect(await speakTo(server, await server.account())).toMatchObject({ message: '语音转文字仅限VIP使用' })
  expect(asked).toHaveLength(2)
})

test('an account can send 30 recordings a minute, enough for the captions of a call', async () => {
  const { service, stop } = await startModel(question => {
    question.write('{"text":"晚上见"}')
    question.end()
  })
  onTestFinished(stop)
  const server = await startTestServer(newDataDir(), undefined, { speech: service })
  onTestFinished(() => server.close())
  const anna = await server.account({ vipUntil: server.clock.now() + 60_000 })
  const sentences = await Promise.all(Array.from({ length: 30 }, () => speakTo(server, anna)))
  expect(sentences.filter(({ code }) => code === 0)).toHaveLength(30)
  expect(await speakTo(server, anna)).toMatchObject({ message: '操作太频繁，请稍后再试' })
})

test('recordings that wait when their connection is lost do not delay later ones', async () => {
  const asked: ModelRequest[] = []
  const { service, stop } = await startModel(question => void asked.push(question))
  onTestFinished(stop)
  const server = await startTestServer(newDataDir(), undefined, { speech: service })
  onTestFinished(() => server.close())
  const anna = await server.account({ vipUntil: server.clock.now() + 60_000 })
  const lines: Socket[] = []
  server.server.http.server.on('connection', line => lines.push(line))
  const requests = vi.spyOn(server.app.limits, 'takeRequest')
  const lost = Array.from({ length: 4 }, () => speakTo(server, anna).catch(() => 'lost'))
  await expect.poll(() => [requests.mock.calls.length, asked.length]).toEqual([4, 2])
  for (const line of lines) line.destroy()
  expect(await Promise.all(lost)).toEqual(Array(4).fill('lost'))
  for (const question of asked) question.end()
  const next = speakTo(server, anna)
  await expect.poll(() => asked.length).toBe(3)
  asked[2]?.write('{"text":"晚上见"}')
  asked[2]?.end()
  expect(await next).toMatchObject({ code: 0 })
})

test('without a speech service, the app does not offer speech recognition, and requests are refused with the reason', async () => {
  const server = await startTestServer()
  onTestFinished(() => server.close())
  expect(await isOffered(server)).toBe(false)
  expect(await speakTo(server, await server.account())).toMatchObject({ message: '语音识别未开通' })
})
