/** Requests a page of a list by cursor. New items at the top then neither repeat nor hide any. */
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
