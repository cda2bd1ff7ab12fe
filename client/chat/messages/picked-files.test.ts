import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { im as chatService } from '#im/sdk/im.ts'
import type { Message } from '#im/sdk/types.ts'
import { messageOfFile, sendFiles } from './picked-files.ts'
import type { Sender } from './sending.ts'

let size = { width: 0, height: 0 }
const im = {
  createImageMessage: (file: Blob, name: string) => `picture ${name} ${file.type}`,
  createVideoMessage: () => 'video',
  createFileMessage: (_: Blob, name: string) => `file ${name}`,
}

/** A browser that reads every picture but those of its phone's own kind. */
beforeEach(() => {
  const canvas = {
    getContext: () => ({ fillRect() {}, drawImage() {} }),
    toBlob: (done: BlobCallback, type: string) => done(new Blob(['a'], { type })),
  }
  vi.stubGlobal('document', { createElement: () => canvas })
  vi.stubGlobal('createImageBitmap', async ({ type }: Blob) => {
    if (type === 'image/heic') throw new Error('cannot be read')
    return { ...size, close() {} }
  })
})
afterEach(() => vi.unstubAllGlobals())

test.each([
  ['a.gif', 'image/gif', 400, 300, 'picture a.gif image/gif'],
  ['a.bmp', 'image/bmp', 400, 300, 'picture a.jpg image/jpeg'],
  ['a.heic', 'image/heic', 400, 300, 'file a.heic'],
  ['a.png', 'image/png', 20_000, 20_000, '图片太大，请裁剪后再发送'],
])('%s', async (name, type, width, height, message) => {
  size = { width, height }
  expect(await messageOfFile(new File(['a'], name, { type }), im as never)).toBe(message)
})

test('what is picked while a picture is still being made smaller comes after it', async () => {
  size = { width: 400, height: 300 }
  const shown: (string | undefined)[] = []
  const sender = { send: async ({ text }: Message) => void shown.push(text) } as unknown as Sender
  const named = (_: Blob, name?: string) => ({ text: name }) as Message
  vi.spyOn(chatService, 'createImageMessage').mockImplementation(named)
  vi.spyOn(chatService, 'createFileMessage').mockImplementation(named)
  await Promise.all([sendFiles(sender, [new File(['a'], 'long.png', { type: 'image/png' })]), sendFiles(sender, [new File(['a'], 'notes.txt')])])
  expect(shown).toEqual(['long.png', 'notes.txt'])
})
