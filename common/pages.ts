/** Requests a page of a list by cursor. If new items appear at the top meanwhile, no item is missing or comes twice. */
export interface PageQuery {
  /** Cursor: `next` of the previous page. */
  after?: string
  size?: number
}

export interface ListPage<Item> {
  list: readonly Item[]
  /** Cursor for the next page. Missing on the last one. */
  next?: string
}
