/** Lists are asked for by position: what comes in on top neither repeats nor hides anything. */
export interface PositionQuery {
  /** `next` of the page before. */
  after?: string
  size?: number
}

export interface ListPage<Item> {
  list: readonly Item[]
  /** None after the last page. */
  next?: string
}
