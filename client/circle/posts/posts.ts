import { makeAutoObservable, observable, observableRef } from 'mobx'
import type { CirclePost } from '#common/circle.ts'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'

/** Holds one record for each post. All lists and pages show this record, so that a like appears everywhere at once. */
class Posts {
  /** All known posts, by id. The fields of a post are observable, but not the values within them, which never change. */
  readonly #known = new Map<string, CirclePost>()
  /** Requests that change the likes, favorites or counts of a post, by its id. `endedAt` is a `performance.now()`. */
  readonly #changes = new Map<string, { pending: number; endedAt: number }>()
  readonly #deleted = observable.set<string>()
  /** Posts marked as "not interested", by id. The value counts the marks since the app started: 0 if the mark is older. */
  readonly #unwanted = observable.map<string, number>()
  /** The post that the person has published last. */
  published: CirclePost | undefined

  constructor() {
    makeAutoObservable(this, { published: observableRef })
  }

  /**
   * Updates the shared records with posts from the server. Returns the shared records, which pages have to show. `requestedAt`:
   * the `performance.now()` of the request. Likes, favorites and counts that the person has changed since then stay.
   */
  mergePosts(posts: readonly CirclePost[], requestedAt = performance.now()): CirclePost[] {
    people.keep(posts.map(({ author }) => author))
    return posts.map(post => {
      const known = this.#known.get(post.id) ?? observable(post, {}, { deep: false })
      const { liked, likeCount, favorited, commentCount, shareCount } = known
      const { pending = 0, endedAt = 0 } = this.#changes.get(post.id) ?? {}
      Object.assign(known, post)
      if (pending > 0 || endedAt >= requestedAt) Object.assign(known, { liked, likeCount, favorited, commentCount, shareCount })
      this.#known.set(post.id, known)
      return known
    })
  }

  /** Records when a request changes likes, favorites or counts of the post, so that older data does not undo the change. */
  async trackChange<Result>({ id }: Pick<CirclePost, 'id'>, request: Promise<Result>): Promise<Result> {
    const change = this.#changes.get(id) ?? { pending: 0, endedAt: 0 }
    this.#changes.set(id, change)
    change.pending++
    try {
      return await request
    } finally {
      change.pending--
      change.endedAt = performance.now()
    }
  }

  /** Returns the shared records for posts that were stored on the device. The stored data is only used for posts that are not known yet. */
  mergeStored(earlier: readonly CirclePost[]): CirclePost[] {
    return earlier.map(
      post => this.#known.get(post.id) ?? this.mergePost({ ...post, author: people.users.get(post.author.accountId) ?? post.author }),
    )
  }

  mergePost(post: CirclePost, requestedAt?: number): CirclePost {
    return this.mergePosts([post], requestedAt)[0] ?? post
  }

  addPublished(post: CirclePost): void {
    this.published = this.mergePost(post)
  }

  /** Observable, like the other methods here: a deleted post disappears from all lists at once. */
  isDeleted({ id }: Pick<CirclePost, 'id'>): boolean {
    return this.#deleted.has(id)
  }

  /** The person has marked the post as "not interested". */
  isUnwanted(post: Pick<CirclePost, 'id'>): boolean {
    return this.#unwanted.has(post.id)
  }

  timesUnwanted({ id }: Pick<CirclePost, 'id'>): number {
    return this.#unwanted.get(id) ?? 0
  }

  /** Adds posts that the person marked as "not interested" before the app started. */
  keepUnwanted(posts: readonly Pick<CirclePost, 'id'>[]): void {
    for (const { id } of posts) if (!this.#unwanted.has(id)) this.#unwanted.set(id, 0)
  }

  setDeleted({ id }: Pick<CirclePost, 'id'>): void {
    this.#deleted.add(id)
  }

  setWanted({ id }: Pick<CirclePost, 'id'>, isWanted: boolean): void {
    if (isWanted) this.#unwanted.delete(id)
    else this.#unwanted.set(id, this.timesUnwanted({ id }) + 1)
  }

  reset(): void {
    this.#known.clear()
    this.#changes.clear()
    this.#deleted.clear()
    this.#unwanted.clear()
    this.published = undefined
  }
}
export const posts = new Posts()
session.onReset(() => posts.reset())

export const isOwn = ({ author }: CirclePost): boolean => author.accountId === session.accountId
