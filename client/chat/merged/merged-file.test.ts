import { createHash } from 'node:crypto'
import { afterEach, expect, test, vi } from 'vitest'
import { deserialise, serialise } from '#im/sdk/copies.ts'
import { newMessage } from '#im/sdk/messages.ts'
import { fetchMerged } from './merged-file.ts'

const im = { messageDeserialization: (line: string) => deserialise('me', line) }
const fileWith = (text: string) => {
  const serverExtension = JSON.stringify({ mergedMessageNickKey: '阿禾', mergedMessageAvatarKey: null })
  return `{"version":0,"terminal":6,"message_count":1}\n${serialise(newMessage('me', 5, { text, serverExtension }))}`
}
const digestOf = (file: string) => createHash('md5').update(file).digest('hex')

afterEach(() => vi.unstubAllGlobals())

test('a forwarded chat history opens only if its file is the one that was sent', async () => {
  const file = fileWith('两行\n字')
  const answer = (body: string, init?: ResponseInit) => vi.stubGlobal('fetch', async () => new Response(body, init))
  const open = (digest = digestOf(file)) => fetchMerged('/files/message/202612/c.txt', digest, im, new AbortController().signal)
  answer(file)
  expect(await open()).toMatchObject([{ sender: { name: '阿禾', avatar: '' }, message: { text: '两行\n字', createTime: 5, isSelf: false } }])
  expect(await open('')).toHaveLength(1)
  await expect(open(digestOf(fileWith('ho')))).rejects.toThrow()
  await expect(fetchMerged('', '', im, new AbortController().signal)).rejects.toThrow()
  answer(file, { headers: { 'content-length': '99999999' } })
  await expect(open()).rejects.toThrow()
  for (const broken of ['', '<html>', '{"message_count":1}\n{}', 'no header\n[]']) {
    answer(broken)
    await expect(open('')).rejects.toThrow()
  }
})
