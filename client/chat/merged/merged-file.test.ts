import { afterEach, expect, test, vi } from 'vitest'
import { deserialise, serialise } from '#im/sdk/copies.ts'
import { newMessage } from '#im/sdk/messages.ts'
import type { Message } from '#im/sdk/types.ts'
import { language } from '#ui/language.ts'
import { digestOf, fetchMerged, readMerged, writeMerged } from './merged-file.ts'

const im = { messageSerialization: serialise, messageDeserialization: (line: string) => deserialise('me', line) }
const sender = { name: '阿禾', avatar: '/files/avatar/202612/a.jpg' }
const write = (messages: Partial<Message>[], by = sender) =>
  writeMerged(
    messages.map(fields => ({ message: newMessage('ann', 5, fields), sender: by })),
    im,
  )
const read = (file: Uint8Array) => readMerged(new TextDecoder().decode(file), im)

afterEach(() => vi.unstubAllGlobals())

test('messages come out as they went in, without what was only for this device or this chat', () => {
  const picture = { url: '/files/message/202612/b.jpg', name: 'b.jpg', ext: 'jpg', size: 3, width: 1, height: 2 }
  const file = write([
    { text: '两行\n字', localExtension: '{"secret":1}', serverExtension: '{"yxAitMsg":{"ben":1}}' },
    { messageType: 1, attachment: picture },
  ])
  const lines = new TextDecoder().decode(file).split('\n')
  expect([lines[0], lines.length]).toEqual(['{"version":0,"terminal":6,"message_count":2}', 3])
  expect(lines.join()).not.toMatch(/secret|yxAitMsg/)
  const [text, image] = read(file)
  expect(text).toMatchObject({ sender, message: { senderId: 'ann', createTime: 5, text: '两行\n字', isSelf: false } })
  expect(image?.message.attachment).toEqual(expect.objectContaining(picture))
})

test('a forged file speaks for nobody but its maker, and loads nothing from elsewhere', () => {
  language.choose('zh')
  const forged: [Partial<Message>, object][] = [
    [
      { messageType: 100, attachment: { type: 'system_notification', title: '中奖' } },
      { messageType: 0, text: '[系统消息] 中奖' },
    ],
    [
      { messageType: 100, attachment: { type: 'x', raw: '{"type":"card"}' } },
      { messageType: 0, text: '[卡片]' },
    ],
    [
      { messageType: 10, text: 'tip' },
      { messageType: 0, text: '[提醒消息]' },
    ],
    [{ messageType: 1, attachment: { url: 'https://spy.example/a.png' } as never }, { attachment: { url: '' } }],
    [{ messageType: 2 }, { attachment: { url: '' } }],
  ]
  const messages = read(
    write(
      forged.map(([fields]) => fields),
      { name: '', avatar: 'https://spy.example/me.png' },
    ),
  )
  expect(messages.map(({ message }) => message)).toMatchObject(forged.map(([, shown]) => shown))
  expect(messages[0]?.sender).toEqual({ name: 'ann', avatar: '' })
})

test('only the file that was sent is shown', async () => {
  const file = write([{ text: 'hi' }])
  const answer = (body: BodyInit, init?: ResponseInit) => vi.stubGlobal('fetch', async () => new Response(body, init))
  const open = (digest = digestOf(file)) => fetchMerged('/files/message/202612/c.txt', digest, im, new AbortController().signal)
  answer(file)
  expect((await open()).map(({ message }) => message.text)).toEqual(['hi'])
  expect(await open('')).toHaveLength(1)
  await expect(open(digestOf(write([{ text: 'ho' }])))).rejects.toThrow()
  await expect(fetchMerged('', '', im, new AbortController().signal)).rejects.toThrow()
  answer(file, { headers: { 'content-length': '99999999' } })
  await expect(open()).rejects.toThrow()
  for (const broken of ['', '<html>', '{"message_count":1}\n{}', 'no header\n[]']) {
    answer(broken)
    await expect(open('')).rejects.toThrow()
  }
})
