import { makeAutoObservable, observable } from 'mobx'
import type { CirclePost } from '#common/circle.ts'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'

/**
 * Every post that this device has heard of, once: whichever list or page shows it draws the same record, so a like is
 * seen everywhere at the same moment.
 */
class Posts {
  /** What stands within a post never changes by itself. */
  readonly #known = new Map<string, CirclePost>()
  readonly #deleted = observable.set<string>()
  /** How often the person has said so since the start; 0 when they did before. */
  readonly #unwanted = observable.map<string, number>()

  constructor() {
    makeAutoObservable(this)
  }

  /** The records to keep and to draw, with what is new in them. */
  take(posts: readonly CirclePost[]): CirclePost[] {
    people.keep(posts.map(({ author }) => author))
    return posts.map(post => {
      const known = this.#known.get(post.id) ?? observable(post, {}, { deep: false })
      this.#known.set(post.id, Object.assign(known, post))
      return known
    })
  }

  /** As they stood at an earlier start: what is known by now is newer. */
  recall(earlier: readonly CirclePost[]): CirclePost[] {
    return earlier.map(post => this.#known.get(post.id) ?? this.takeOne({ ...post, author: people.users.get(post.author.accountId) ?? post.author }))
  }

  takeOne(post: CirclePost): CirclePost {
    return this.take([post])[0] ?? post
  }

  /** From every list; as all of these, observable. */
  isDeleted({ id }: Pick<CirclePost, 'id'>): boolean {
    return this.#deleted.has(id)
  }

  /** The person does not want to see it among others. */
  isUnwanted(post: Pick<CirclePost, 'id'>): boolean {
    return this.#unwanted.has(post.id)
  }

  timesUnwanted({ id }: Pick<CirclePost, 'id'>): number {
    return this.#unwanted.get(id) ?? 0
  }

  /** As the service remembers it. */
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
    this.#deleted.clear()
    this.#unwanted.clear()
  }
}
export const posts = new Posts()
session.onReset(() => posts.reset())

export const isOwn = ({ author }: CirclePost): boolean => author.accountId === session.accountId
