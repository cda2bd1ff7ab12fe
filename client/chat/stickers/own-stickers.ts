import { makeAutoObservable } from 'mobx'
import { readFile } from '#client/chat/kinds/read-file.ts'
import { succeeded } from '#common/im/codes.ts'
import { imLimits } from '#common/im/limits.ts'
import { type Collection, type FileAttachment, OWN_STICKER } from '#common/im/records.ts'
import { attempt } from '#im/attempt.ts'
import { failureText } from '#im/failure-text.ts'
import { im } from '#im/sdk/im.ts'
import type { Im, Message } from '#im/sdk/types.ts'
import { session } from '#im/session.ts'
import { texts } from '#ui/language.ts'
import { PagedList } from '#ui/paged-list.tsx'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({
  added: ['已添加到表情包', 'Added to stickers'],
  notAdded: ['添加失败', 'Add failed'],
  notLoaded: ['表情包加载失败', 'Could not load your stickers'],
  notRemoved: ['删除失败', 'Delete failed'],
})

export interface OwnSticker {
  id: string
  imageUrl: string
  file: FileAttachment
  /** The entries of this sticker on the service: several, if the user added the same picture from several messages. */
  collections: readonly Collection[]
}

/** Pictures from chats that the user has added as stickers, newest first. All devices of the account share them. */
export class OwnStickers {
  collections: PagedList<Collection>
  readonly #im: Pick<Im, 'call' | 'on' | 'messageDeserialization'>

  constructor(im: Pick<Im, 'call' | 'on' | 'messageDeserialization'>) {
    this.#im = im
    this.collections = this.newList()
    makeAutoObservable(this)
    im.on('onCollectionAdded', ({ collection }) => {
      if (collection.collectionType === OWN_STICKER) this.replace(known => [collection, ...known])
    })
    im.on('onCollectionsRemoved', ({ collectionIds }) =>
      this.replace(known => known.filter(({ collectionId }) => !collectionIds.includes(collectionId))),
    )
    im.on('onDataSync', () => this.isLoaded && void this.collections.refresh())
  }

  get stickers(): OwnSticker[] {
    const byAddress = new Map<string, OwnSticker>()
    for (const collection of this.collections.items) {
      const file = readFile(this.#im.messageDeserialization(collection.collectionData)?.attachment)
      const before = byAddress.get(file.url)?.collections ?? []
      if (file.url) byAddress.set(file.url, { id: file.url, imageUrl: file.url, file, collections: [...before, collection] })
    }
    return [...byAddress.values()]
  }

  remove({ collections }: OwnSticker): Promise<boolean> {
    return attempt(() => this.#im.call('removeCollections', { collections: [...collections] }), t.notRemoved)
  }

  /** Called when the account signs out: the next account has its own stickers. */
  forget(): void {
    this.collections = this.newList()
  }

  private get isLoaded(): boolean {
    return this.collections.responses > 0
  }

  private replace(change: (known: readonly Collection[]) => readonly Collection[]): void {
    if (this.isLoaded) this.collections.replace(change(this.collections.items))
  }

  private newList(): PagedList<Collection> {
    return new PagedList(async after => {
      const option = { collectionType: OWN_STICKER, limit: imLimits.page, ...(after && { anchorCollection: { collectionId: after } }) }
      const answer = await this.#im.call('getCollectionListExByOption', option)
      if (!succeeded(answer.code) || !answer.data) throw new Error(failureText(answer, t.notLoaded))
      const { collectionList: list, totalCount } = answer.data
      return { list, next: list.length < totalCount ? list.at(-1)?.collectionId : undefined }
    })
  }
}
export const ownStickers = new OwnStickers(im)
session.onReset(() => ownStickers.forget())

export async function addToStickers(message: Message): Promise<void> {
  const collection = { collectionType: OWN_STICKER, collectionData: im.messageSerialization(message), uniqueId: message.messageClientId }
  if (await attempt(() => im.call('addCollection', collection), t.notAdded)) showAppToast(t.added)
}
