import { expect, test, vi } from 'vitest'
import { type Collection, favouriteOf, MessageType, OWN_STICKER } from '#common/im/records.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import { Favourites } from './favourites.ts'

const make = (id: number, collectionType = favouriteOf(MessageType.text)): Collection => ({
  collectionId: String(id),
  collectionType,
  collectionData: '{}',
  uniqueId: `m${id}`,
  createTime: id,
})

test('all favourites load page by page, and changes on any device appear in the right lists', async () => {
  let kept = Array.from({ length: 60 }, (_, index) => make(60 - index, favouriteOf(index % 2 ? MessageType.image : MessageType.text)))
  const im = fakeIm({
    messageDeserialization: () => undefined,
    answers: {
      getCollectionListExByOption({ collectionType, anchorCollection, limit }) {
        const left = kept
          .filter(one => collectionType === undefined || one.collectionType === collectionType)
          .filter(({ collectionId }) => !anchorCollection || Number(collectionId) < Number(anchorCollection.collectionId))
        return { data: { totalCount: left.length, collectionList: left.slice(0, limit) } }
      },
    },
  })
  const favourites = new Favourites(im)
  const { all, image, text } = favourites.lists
  const lengths = () => [all, image, text].map(({ items }) => items.length)
  for (const list of [all, all, image]) await list.more()
  expect([favourites.count, lengths(), all.hasMore]).toEqual([60, [60, 30, 0], false])

  kept = [make(61, favouriteOf(MessageType.image)), ...kept]
  im.tell('onCollectionAdded', { collection: make(61, favouriteOf(MessageType.image)) })
  im.tell('onCollectionAdded', { collection: make(62, OWN_STICKER) })
  expect([lengths(), all.items[0]?.collection.collectionId]).toEqual([[61, 31, 0], '61'])
  await vi.waitFor(() => expect(favourites.count).toBe(61))

  kept = kept.slice(2)
  im.tell('onCollectionsRemoved', { collectionIds: ['61', '60'] })
  expect(lengths()).toEqual([59, 30, 0])
  await vi.waitFor(() => expect(favourites.count).toBe(59))
})
