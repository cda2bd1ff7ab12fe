import { expect, test, vi } from 'vitest'
import type { ImArgs } from '#common/im/operations.ts'
import { type Collection, favouriteOf, MessageType, OWN_STICKER } from '#common/im/records.ts'
import type { ClientEvents, Im } from '#im/sdk/types.ts'
import { Favourites } from './favourites.ts'

const make = (id: number, collectionType = favouriteOf(MessageType.text)): Collection => ({
  collectionId: String(id),
  collectionType,
  collectionData: '{}',
  uniqueId: `m${id}`,
  createTime: id,
})

/** Answers as the service does. */
class FakeIm {
  kept = Array.from({ length: 60 }, (_, index) => make(60 - index, favouriteOf(index % 2 ? MessageType.image : MessageType.text)))
  readonly #listeners = new Map<string, (data: never) => void>()

  messageDeserialization = () => undefined
  call = async (_: string, { collectionType, anchorCollection, limit }: ImArgs<'getCollectionListExByOption'>) => {
    const left = this.kept
      .filter(kept => collectionType === undefined || kept.collectionType === collectionType)
      .filter(({ collectionId }) => !anchorCollection || Number(collectionId) < Number(anchorCollection.collectionId))
    return { code: 0, data: { totalCount: left.length, collectionList: left.slice(0, limit) } }
  }
  on(event: string, listener: (data: never) => void): () => void {
    this.#listeners.set(event, listener)
    return () => {}
  }
  tell<Event extends keyof ClientEvents>(event: Event, data: ClientEvents[Event]): void {
    this.#listeners.get(event)?.(data as never)
  }
}

test('every favourite is reached, and what changes on any device shows in the lists where it belongs', async () => {
  const im = new FakeIm()
  const favourites = new Favourites(im as unknown as Im)
  const { all, image, text } = favourites.lists
  const lengths = () => [all, image, text].map(({ items }) => items.length)
  for (const list of [all, all, image]) await list.more()
  expect([favourites.count, lengths(), all.hasMore]).toEqual([60, [60, 30, 0], false])

  im.kept = [make(61, favouriteOf(MessageType.image)), ...im.kept]
  im.tell('onCollectionAdded', { collection: make(61, favouriteOf(MessageType.image)) })
  im.tell('onCollectionAdded', { collection: make(62, OWN_STICKER) })
  expect([lengths(), all.items[0]?.collection.collectionId]).toEqual([[61, 31, 0], '61'])
  await vi.waitFor(() => expect(favourites.count).toBe(61))

  im.kept = im.kept.slice(2)
  im.tell('onCollectionsRemoved', { collectionIds: ['61', '60'] })
  expect(lengths()).toEqual([59, 30, 0])
  await vi.waitFor(() => expect(favourites.count).toBe(59))
})
