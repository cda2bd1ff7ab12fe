import { afterAll, beforeAll, expect, test } from 'vitest'
import { ImCode } from '#common/im/codes.ts'
import { imLimits } from '#common/im/limits.ts'
import { type Collection, favouriteOf, MessageType, OWN_STICKER } from '#common/im/records.ts'
import { startTestServer, type TestServer } from '#server/testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const text = favouriteOf(MessageType.text)
const picture = favouriteOf(MessageType.image)
const keep = (uniqueId: string, collectionType = text, collectionData = uniqueId) => ({ uniqueId, collectionType, collectionData })
const idsOf = (collections: readonly Collection[]) => collections.map(({ uniqueId }) => uniqueId)

test('a favourite is stored once, and appears on all devices of the account', async () => {
  const [anna, ben] = [await server.account(), await server.account()]
  const [phone, computer, bens] = [await anna.connect(), await anna.connect(), await ben.connect()]
  const first = await phone.ask('addCollection', keep('a'))
  expect(await computer.next('onCollectionAdded')).toEqual({ collection: first })
  expect(await phone.ask('addCollection', keep('a', text, 'other'))).toEqual(first)
  await phone.ask('addCollection', keep('b', picture))
  await phone.ask('addCollection', keep('b', OWN_STICKER))
  await phone.ask('addCollection', keep('c'))

  const list = async (option: { collectionType?: number; anchorCollection?: Collection; limit: number }) => {
    const { totalCount, collectionList } = await computer.ask('getCollectionListExByOption', option)
    return [totalCount, idsOf(collectionList), collectionList.at(-1)] as const
  }
  const [total, ids, anchorCollection] = await list({ limit: 2 })
  expect([total, ids]).toEqual([3, ['c', 'b']])
  expect(await list({ limit: 2, ...(anchorCollection && { anchorCollection }) })).toEqual([1, ['a'], first])
  expect(await list({ limit: 9, collectionType: OWN_STICKER })).toMatchObject([1, ['b'], { collectionType: OWN_STICKER }])

  await bens.ask('removeCollections', { collections: [first] })
  expect(await list({ limit: 9, collectionType: text })).toMatchObject([2, ['c', 'a'], {}])
  await phone.ask('removeCollections', { collections: [first] })
  expect(await computer.next('onCollectionsRemoved')).toEqual({ collectionIds: [first.collectionId] })
  expect(await list({ limit: 9, collectionType: text })).toMatchObject([1, ['c'], {}])
})

test('an account can have 1000 favourites, and a page contains fewer of them if they are long', async () => {
  const anna = await server.account()
  const device = await anna.connect()
  const long = 'x'.repeat(imLimits.collectionBytes)
  const rows = Array.from({ length: imLimits.collectionsOfAccount - 1 }, (_, index) => ({
    accountId: anna.id,
    type: text,
    uniqueId: String(index),
    data: index < 980 ? '' : long,
    at: 1,
  }))
  await server.app.db.write(async tx => {
    for (let from = 0; from < rows.length; from += 100) {
      await tx
        .insertInto('collections')
        .values(rows.slice(from, from + 100))
        .execute()
    }
  })
  const other = await anna.connect()
  const answers = await Promise.all([device.request('addCollection', keep('a')), other.request('addCollection', keep('b'))])
  expect(answers.map(({ code }) => code).sort()).toEqual([ImCode.ok, ImCode.collectionsFull])
  expect(await device.request('addCollection', keep('0'))).toMatchObject({ code: ImCode.ok })
  const page = await device.ask('getCollectionListExByOption', { limit: 50 })
  expect([page.totalCount, page.collectionList.length]).toEqual([1000, 9])
  expect(await device.request('addCollection', keep('c', text, `${long}x`))).toMatchObject({ code: ImCode.badArgument })
})
