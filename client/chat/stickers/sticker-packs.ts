import { makeAutoObservable, observable, runInAction } from 'mobx'
import { readList, readRecord } from '#common/lenient.ts'
import type { StickerPackHeader, StickerPicture } from '#common/stickers.ts'
import { ask } from '#net/backend.ts'
import { stored } from '#platform/storage.ts'
import type { StorageKey } from '#platform/storage-keys.ts'
import { language } from '#ui/language.ts'

export interface Sticker extends StickerPicture {
  packId: string
  /** Name of the sticker's pack. */
  name: string
}

interface StickerPack extends StickerPackHeader {
  stickers: readonly Sticker[]
}

const shortTimeout = { timeLimit: 8000 }
/** Packs are stored separately for each language, because the service translates their names. */
const storageKey = () => (language.current === 'zh' ? 'circle_sticker_packs_v2' : 'circle_sticker_packs_v2_en')

/** The service's sticker packs. They are stored on the device, and loaded again when the user asks for it. */
export class StickerPacks {
  readonly #packs = observable.map<string, readonly StickerPack[]>({}, { deep: false })
  readonly #loading = observable.map<string, Promise<readonly StickerPack[]>>({}, { deep: false })

  /** Whether packs have come from the service since the start of the app. */
  #isRefreshed = false

  constructor() {
    makeAutoObservable(this)
  }

  /** Empty until `load` was called. */
  get packs(): readonly StickerPack[] {
    return this.#packs.get(storageKey()) ?? []
  }

  get isLoading(): boolean {
    return this.#loading.has(storageKey())
  }

  /** Loads the packs from the device, or from the service if there are none or `isForced` is true. Never throws. */
  async load(isForced = false): Promise<readonly StickerPack[]> {
    const key = storageKey()
    const known = this.#packs.get(key) ?? readPacks(stored.json(key))
    if (!isForced && known.length > 0) {
      this.#packs.set(key, known)
      return known
    }
    const running = this.#loading.get(key)
    if (running) return running
    const loading = this.fetch(key, known)
    this.#loading.set(key, loading)
    const packs = await loading
    runInAction(() => this.#loading.delete(key))
    return packs
  }

  /** Shows the stored packs at once, and asks the service for new ones once after each start of the app. */
  async refreshOnce(): Promise<void> {
    await this.load()
    if (!this.#isRefreshed) await this.load(true)
  }

  private async fetch(key: StorageKey, known: readonly StickerPack[]): Promise<readonly StickerPack[]> {
    const { data: headers = [] } = await ask('GET /api/stickers/packs', {}, shortTimeout)
    const packs = (await Promise.all(headers.map(header => fetchPack(header, known)))).filter(({ stickers }) => stickers.length > 0)
    if (packs.length === 0) return known
    this.#isRefreshed = true
    stored.setJson(key, packs)
    runInAction(() => this.#packs.set(key, packs))
    return packs
  }
}
export const stickerPacks = new StickerPacks()

/** If the request fails, the pack keeps the stickers that it had. */
async function fetchPack(header: StickerPackHeader, known: readonly StickerPack[]): Promise<StickerPack> {
  const { data } = await ask('GET /api/stickers/packs/:packId', { packId: header.id }, shortTimeout)
  const stickers = data?.stickers ?? known.find(({ id }) => id === header.id)?.stickers ?? []
  return { ...header, stickers: stickers.map(sticker => ({ ...sticker, packId: header.id, name: header.name })) }
}

const readPacks = (value: unknown): StickerPack[] => readList(value, pack => pack).filter(isPack)
const isPack = (value: unknown): value is StickerPack => Array.isArray(readRecord(value).stickers)
