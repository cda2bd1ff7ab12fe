import { action, makeObservable, observableRef } from 'mobx'
import type { ComponentType, ReactNode } from 'react'

/**
 * Pages, sheets and dialogs lie on one stack. Each has an entry in the browser's history,
 * so the phone's back button always closes the top one. The entry also keeps which pages lie there:
 * a phone that needs memory reloads the app by itself, and then opens them again.
 */

export interface PageDefinition<Props, Result> {
  readonly name: string
  readonly View: ComponentType<Props>
  /** Fetches the page's code before anybody opens it. */
  preload(): Promise<void>
  /** Somebody waits for what the page closes with, and after a reload nobody would. */
  readonly answers?: true
  /** Only for the types: what the page closes with. */
  readonly result?: Result
}

export type AnyPage = PageDefinition<object, unknown>

export interface PageHandle<Result = void> {
  /** Of the element with its title, which is said to those who only hear the page. */
  readonly titleId: string
  /** Closing twice, or a page that is gone, does nothing. */
  close(result?: Result): void
  /** What the back button does: closes the page, unless it has something better to do. */
  back(): void
  /** Asked before going back; true means that the page has handled it and stays. */
  onBack: (() => boolean) | undefined
  /** Aborted when the page closes: pass it to requests, and a late answer changes nothing. */
  readonly signal: AbortSignal
  /** No other page lies on it. Observable. */
  readonly isTop: boolean
}

type Kind = 'page' | OverlayKind
export type OverlayKind = 'sheet' | 'dialog' | 'menu' | 'full'

export interface Layer {
  key: number
  name: string
  kind: Kind
  content: ReactNode
  /** Missing where it cannot be opened again. */
  saved?: SavedPage
  handle: PageHandle<unknown>
  abort: AbortController
  /** Tapping beside it or going back closes it. */
  dismissible: boolean
  closing: boolean
  /** It was there before a reload: nothing has to show where it comes from. */
  still: boolean
  settle(result: unknown): void
}

interface SavedPage {
  name: string
  props: object
}

/** Ids, numbers and the like mean the same after a reload; functions and objects are part of what was running. */
const isPlain = (props: object): boolean => Object.values(props).every(value => Object(value) !== value)

/** Whoever follows links in a website that a page shows makes entries as well: `history.go` would count them. */
function goBack(steps: number): void {
  const { navigation } = window
  const entry = navigation?.entries()[(navigation.currentEntry?.index ?? 0) - steps]
  if (entry) navigation.traverseTo(entry.key)
  else history.go(-steps)
}

/** A slow phone begins the way out late, and is given time to end it. What fills the screen leaves in its own way, and may not stay where that ends. */
const leaveTime = (kind: Kind) => (kind === 'full' ? 260 : 600)
/** Pages that have been there for so long did not bring the app down. */
const provenAfter = 4000

export class PageStack {
  /** From the bottom up, those that are sliding out included. */
  layers: readonly Layer[] = []
  mayOpen: (name: string) => boolean = () => true
  #nextKey = 1
  /** The browser is still on its way to where it was sent: its history waits until then. */
  #moving = false
  /** Whose pages are kept; "" for nobody's. */
  #owner = ''
  /** The pages from before a reload, and whose they were. Until they are open again, the history stays as it is. */
  #left: { owner: string; pages: SavedPage[] } | undefined
  #isProven = true

  /** `defined` are all pages that the app knows so far; parts of pages may know more once they are loaded. */
  constructor(
    private readonly defined: readonly AnyPage[],
    private readonly loadParts: () => Promise<unknown> = async () => {},
  ) {
    makeObservable<PageStack, 'set'>(this, { layers: observableRef, set: action })
  }

  get open(): readonly Layer[] {
    return this.layers.filter(layer => !layer.closing)
  }

  get topPage(): Layer | undefined {
    return this.open.findLast(layer => layer.kind === 'page')
  }

  /** Nothing waits for an answer, nor for being opened again after a reload. */
  get isCalm(): boolean {
    return !this.#left && this.open.at(-1)?.kind === 'page'
  }

  push(kind: Kind, name: string, content: ReactNode, dismissible: boolean, saved?: SavedPage): Promise<unknown> {
    const key = this.#nextKey++
    const abort = new AbortController()
    return new Promise(settle => {
      const isTop = () => this.topPage?.key === key
      const handle: PageHandle<unknown> = {
        titleId: `title-${key}`,
        signal: abort.signal,
        get isTop() {
          return isTop()
        },
        close: result => this.close(key, result),
        back: () => handle.onBack?.() || handle.close(),
        onBack: undefined,
      }
      this.set([...this.layers, { key, name, kind, content, saved, handle, abort, dismissible, closing: false, still: Boolean(this.#left), settle }])
      this.matchHistory()
    })
  }

  openPage(page: AnyPage, props: object): Promise<unknown> {
    if (!this.mayOpen(page.name)) return Promise.resolve()
    const saved = !page.answers && isPlain(props) ? { name: page.name, props } : undefined
    return this.push('page', page.name, <page.View {...props} />, true, saved)
  }

  returnTo(page: AnyPage, props: object): void {
    const { open } = this
    const isWanted = ({ saved }: Layer) =>
      saved?.name === page.name && Object.entries(props).every(([key, value]) => saved.props[key as keyof object] === value)
    const place = open.findLastIndex(isWanted)
    if (place < 0) void this.openPage(page, props)
    // What lies over it without being a page belongs to it.
    else if (open.slice(place + 1).some(({ kind }) => kind === 'page')) this.closeAbove(place)
  }

  closeAbove(place: number): void {
    // From below, so that only the top one is seen to leave.
    for (const layer of this.open.slice(place + 1)) layer.handle.close()
  }

  private close(key: number, result: unknown): void {
    const layer = this.open.find(open => open.key === key)
    if (!layer) return
    const remove = () => this.set(this.layers.filter(other => other.key !== key))
    if (layer.kind === 'page' && layer !== this.topPage) remove()
    else {
      this.set(this.layers.map(other => (other === layer ? { ...other, closing: true } : other)))
      setTimeout(remove, leaveTime(layer.kind))
    }
    layer.abort.abort()
    layer.settle(result)
    this.matchHistory()
  }

  /** Closes everything without a result and starts again with one page. */
  startWith(page: AnyPage, owner = ''): void {
    const old = this.open
    if (old.length === 0) this.begin()
    else if (this.#left?.owner !== owner) this.#left = undefined
    this.#owner = owner
    this.set([])
    for (const layer of old.toReversed()) {
      layer.abort.abort()
      layer.settle(undefined)
    }
    void this.push('page', page.name, <page.View />, false)
    if (this.#left && owner) void this.reopen(this.#left.pages)
  }

  private begin(): void {
    window.addEventListener('popstate', this.follow)
    const { depth, left } = history.state ?? {}
    this.#left = left && JSON.parse(left)
    // Should one of them bring the app down, the next start leaves them alone.
    if (left) history.replaceState({ depth }, '')
  }

  private async reopen(pages: readonly SavedPage[]): Promise<void> {
    let last: AnyPage | undefined
    for (const { name, props } of pages) {
      const find = () => this.defined.find(page => page.name === name)
      const depth = this.open.length
      // Some pages are known to those alone that lead to them.
      for (const load of [last?.preload, this.loadParts]) if (!find()) await load?.().catch(() => {})
      last = find()
      if (!last || this.open.length !== depth) break
      void this.openPage(last, props)
    }
    this.#left = undefined
    this.#isProven = false
    this.matchHistory()
    setTimeout(() => {
      this.#isProven = true
      this.matchHistory()
    }, provenAfter)
  }

  /** The escape key: closes what lies over a page, or what the page itself has open, but never the page. */
  readonly escape = ({ key, isComposing }: KeyboardEvent): void => {
    const top = this.open.at(-1)
    if (key !== 'Escape' || isComposing || !top?.dismissible) return
    if (top.kind === 'page') top.handle.onBack?.()
    else top.handle.back()
  }

  /** The browser has moved: by itself, and then the stack follows, or because it was sent. */
  readonly follow = (): void => {
    if (!this.#moving) {
      this.#moving = true
      this.goBackTo(history.state?.depth ?? 0)
    }
    this.#moving = false
    this.matchHistory()
  }

  private goBackTo(depth: number): void {
    while (this.open.length - 1 > depth) {
      const top = this.open.at(-1)
      if (!top?.dismissible || top.handle.onBack?.()) return
      top.handle.close()
    }
  }

  /** One entry in the browser's history for each layer above the first. */
  private matchHistory(): void {
    if (this.#moving || this.#left || this.open.length === 0) return
    const wanted = this.open.length - 1
    let depth: number = history.state?.depth ?? 0
    if (depth > wanted) {
      this.#moving = true
      goBack(depth - wanted)
      return
    }
    while (depth < wanted) history.pushState({ depth: ++depth }, '')
    history.replaceState({ depth, left: this.#isProven ? this.saved() : undefined }, '')
  }

  /** What a reload can open again: from the bottom up to the first that it cannot. */
  private saved(): string | undefined {
    const above = this.open.slice(1)
    const end = above.findIndex(layer => !layer.saved)
    const pages = above.slice(0, end < 0 ? undefined : end).map(layer => layer.saved)
    return this.#owner && pages.length > 0 ? JSON.stringify({ owner: this.#owner, pages }) : undefined
  }

  private set(layers: readonly Layer[]): void {
    this.layers = layers
  }
}
