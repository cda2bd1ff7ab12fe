import { afterAll, beforeAll, expect, test } from 'vitest'
import { MessageType } from '#common/im/records.ts'
import type { StickerPackHeader, StickerPicture } from '#common/stickers.ts'
import { textTo } from '#server/im/testing.ts'
import { startTestServer, type TestServer } from '#server/testing.ts'
import { findSticker } from './packs.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

test('accounts can send all stickers without uploading them', async () => {
  const { data: packs = [] } = await server.call<StickerPackHeader[]>('GET', '/api/stickers/packs', undefined, undefined, 'en')
  expect(packs[0]).toMatchObject({ id: 'faces', name: 'Moods' })
  const lists = await Promise.all(packs.map(({ id }) => server.call<{ stickers: StickerPicture[] }>('GET', `/api/stickers/packs/${id}`)))
  const pictures = lists.flatMap(({ data }) => data?.stickers ?? [])
  expect(new Set(pictures.map(({ imageUrl }) => imageUrl)).size).toBeGreaterThan(48)
  for (const { imageUrl, size } of pictures) {
    const file = await fetch(`${server.address}${imageUrl}`, { headers: { 'sec-fetch-dest': 'image' } })
    expect([file.status, (await file.arrayBuffer()).byteLength]).toEqual([200, size])
  }

  const [anna, ben] = [await server.account(), await server.account()]
  const device = await anna.connect()
  const [{ id = '', imageUrl: url = '', fileExt: ext = '', size = 0 } = {}] = pictures
  const attachment = { url, name: `sticker_1.${ext}`, ext, size }
  expect(await device.request('sendMessage', textTo(ben, { messageType: MessageType.image, attachment }))).toMatchObject({ data: { attachment } })
  expect(await Promise.all([id, 'none', '../../avatar/202601/a.jpg'].map(one => findSticker(server.app.db.read, one)))).toEqual([
    url,
    undefined,
    undefined,
  ])
  expect(await server.call('GET', '/api/stickers/packs/none')).toMatchObject({ message: '表情包不存在' })
})
