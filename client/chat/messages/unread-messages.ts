import { makeAutoObservable, reaction } from 'mobx'
import type { Conversation } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'
import type { MessagePages } from './message-pages.ts'

/** What the reader of a chat has before them; `undefined` while they look elsewhere. */
type Look = { conversation: Conversation | undefined; inView: readonly Message[] } | undefined

/** A phone that wakes up has to connect first. What is told later has come before the reader's eyes, if only after a break in the line. */
const knownWithin = 30_000

/** Where the reader stopped the last time, and the way back there when more has come than they see. */
export class UnreadMessages {
  /** So many have come meanwhile. */
  count = 0
  /** Until here everything had been read. */
  private readTime = Infinity
  /** Somebody named the reader. */
  private mentionedAt: number | undefined
  /** So far up they have been since they came; `undefined` before the first look. */
  private seenFrom: number | undefined
  readonly #pages

  constructor(pages: Pick<MessagePages, 'list' | 'hasMoreOlder' | 'open'>) {
    this.#pages = pages
    makeAutoObservable(this)
  }

  /** `undefined` as long as it is not loaded. */
  get first(): Message | undefined {
    const { list, hasMoreOlder } = this.#pages
    const oldest = list.messages.at(-1)
    if (!oldest || (hasMoreOlder && oldest.createTime > this.readTime)) return undefined
    return list.messages.findLast(message => message.createTime > this.readTime && !message.isSelf)
  }

  /** What the reader has not come to yet. */
  get above(): 'mention' | 'first' | undefined {
    const { seenFrom = 0, mentionedAt = Infinity } = this
    if (mentionedAt < seenFrom) return 'mention'
    return (this.first?.createTime ?? this.readTime) < seenFrom ? 'first' : undefined
  }

  goBack(): Promise<void> {
    const time = this.above === 'mention' ? this.mentionedAt : this.first?.createTime
    return this.#pages.open(time ?? this.readTime + 1)
  }

  /** Asks the conversation as soon as the reader comes: the service counts nothing as unread from then on. */
  follow(look: () => Look): () => void {
    let askedUntil: number | undefined
    return reaction(
      look,
      now => {
        if (!now) {
          askedUntil = undefined
          return
        }
        askedUntil ??= Date.now() + knownWithin
        if (now.conversation?.unreadCount && Date.now() < askedUntil) {
          askedUntil = 0
          this.arrived(now.conversation)
        }
        this.see(now.inView)
      },
      { fireImmediately: true },
    )
  }

  /** What has come since a short look elsewhere joins what they have not read yet. */
  private arrived({ unreadCount, readTime, mentionedAt }: Conversation): void {
    const { above } = this
    if (above !== 'mention') this.mentionedAt = mentionedAt
    if (!above) Object.assign(this, { count: 0, readTime })
    this.count += unreadCount
    this.seenFrom = undefined
  }

  private see(messages: readonly Message[]): void {
    const oldest = messages.at(-1)
    if (oldest) this.seenFrom = Math.min(this.seenFrom ?? Infinity, oldest.createTime)
  }
}
