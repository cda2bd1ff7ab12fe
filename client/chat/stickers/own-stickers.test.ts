import { expect, test } from 'vitest'
import type { Collection } from '#common/im/records.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import { OwnStickers } from './own-stickers.ts'

const kept = (collectionId: string, picture: string, collectionType = 2001): Collection => ({
  collectionId,
  collectionType,
  collectionData: picture,
  uniqueId: collectionId,
  createTime: 0,
})

/** A service that returns these collections, two per page. */
const service = (...collections: Collection[]) =>
  fakeIm({
    answers: {
      getCollectionListExByOption({ anchorCollection }) {
        const rest = collections.slice(collections.findIndex(({ collectionId }) => collectionId === anchorCollection?.collectionId) + 1)
        return { data: { collectionList: rest.slice(0, 2), totalCount: rest.length } }
      },
    },
    messageDeserialization: (text: string) => ({ attachment: { url: text && `/files/message/202601/${text}.jpg` } }),
  })

test('own stickers load page by page, each picture once, and follow changes on other devices', async () => {
  const im = service(kept('4', 'cat'), kept('3', ''), kept('2', 'dog'), kept('1', 'cat'))
  const own = new OwnStickers(im)
  const pictures = () => own.stickers.map(({ imageUrl, collections }) => [imageUrl.slice(22, 25), ...collections.map(one => one.collectionId)])
  await own.collections.more()
  expect(pictures()).toEqual([['cat', '4']])
  await own.collections.more()
  expect([pictures(), own.collections.hasMore]).toEqual([
    [
      ['cat', '4', '1'],
      ['dog', '2'],
    ],
    false,
  ])

  im.tell('onCollectionAdded', { collection: kept('5', 'fox') })
  im.tell('onCollectionAdded', { collection: kept('6', 'text', 1000) })
  im.tell('onCollectionsRemoved', { collectionIds: ['4', '1'] })
  expect(pictures()).toEqual([
    ['fox', '5'],
    ['dog', '2'],
  ])
})
