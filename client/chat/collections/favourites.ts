import { makeAutoObservable, runInAction } from 'mobx'
import { succeeded } from '#common/im/codes.ts'
import { type Collection, favouriteOf, MessageType, OWN_STICKER } from '#common/im/records.ts'
import type { ListPage } from '#common/pages.ts'
import { failureText } from '#im/failure-text.ts'
import { im } from '#im/sdk/im.ts'
import type { Im } from '#im/sdk/types.ts'
import { PagedList } from '#ui/paged-list.tsx'
import { type Favourite, readFavourite } from './collecting.ts'

const types = {
  text: MessageType.text,
  image: MessageType.image,
  video: MessageType.video,
  audio: MessageType.audio,
  file: MessageType.file,
}
type Kind = keyof typeof types

export const favouriteTabs = ['all', 'text', 'image', 'video', 'audio', 'file'] as const
type Tab = (typeof favouriteTabs)[number]

export function kindOfFavourite({ collectionType }: Collection): Kind | 'other' {
  return favouriteTabs.find((tab): tab is Kind => tab !== 'all' && favouriteOf(types[tab]) === collectionType) ?? 'other'
}

const belongsTo = (tab: Tab, collection: Collection) =>
  tab === 'all' ? collection.collectionType !== OWN_STICKER : kindOfFavourite(collection) === tab

const pageLength = 50

/** The messages that the user has collected, with a list for each tab. The service's events keep the lists up to date. */
export class Favourites {
  count = 0
  readonly lists: Readonly<Record<Tab, PagedList<Favourite>>>
  readonly #service
  readonly #stop

  constructor(service: Pick<Im, 'call' | 'follow' | 'messageDeserialization'> = im) {
    this.#service = service
    this.lists = Object.fromEntries(favouriteTabs.map(tab => [tab, new PagedList(after => this.load(tab, after))])) as typeof this.lists
    makeAutoObservable(this, { lists: false })
    const change = (renew: (items: readonly Favourite[], tab: Tab) => readonly Favourite[]) => {
      for (const tab of favouriteTabs) if (this.lists[tab].responses > 0) this.lists[tab].replace(renew(this.lists[tab].items, tab))
      void this.recount()
    }
    this.#stop = service.follow({
      onCollectionAdded({ collection }) {
        const added = readFavourite(service, collection)
        change((items, tab) => (belongsTo(tab, collection) ? [added, ...items] : items))
      },
      onCollectionsRemoved: ({ collectionIds }) =>
        change(items => items.filter(({ collection }) => !collectionIds.includes(collection.collectionId))),
      onDataSync: () => {
        for (const list of Object.values(this.lists)) if (list.responses > 0 || list.state === 'failed') void list.refresh()
      },
    })
  }

  dispose(): void {
    this.#stop()
  }

  private async load(tab: Tab, after: string | undefined): Promise<ListPage<Favourite>> {
    const result = await this.#service.call('getCollectionListExByOption', {
      ...(tab === 'all' ? {} : { collectionType: favouriteOf(types[tab]) }),
      ...(after ? { anchorCollection: { collectionId: after } } : {}),
      limit: pageLength,
    })
    if (!succeeded(result.code) || !result.data) throw new Error(failureText(result))
    const { totalCount, collectionList } = result.data
    if (tab === 'all' && !after) runInAction(() => (this.count = totalCount))
    return {
      list: collectionList.map(collection => readFavourite(this.#service, collection)),
      next: totalCount > collectionList.length ? collectionList.at(-1)?.collectionId : undefined,
    }
  }

  /** Asks the service for the new count, since another device may have removed favourites that are not loaded here. */
  private async recount(): Promise<void> {
    const { data } = await this.#service.call('getCollectionListExByOption', { limit: 1 })
    if (data) runInAction(() => (this.count = data.totalCount))
  }
}
