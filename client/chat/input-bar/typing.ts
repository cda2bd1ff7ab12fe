import { makeAutoObservable } from 'mobx'
import { type CustomNotification, P2P } from '#common/im/records.ts'
import { parseLooseBool, readJsonRecord } from '#common/lenient.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import type { Im } from '#im/sdk/types.ts'

const hideAfter = 6000
/** Milliseconds between two signals while a person types. Without a new one, the other side stops showing it after `hideAfter`. */
const repeatAfter = 3000

/** Sends and receives the signal that a person is typing. Teams do not have it. */
export class Typing {
  peerIsTyping = false
  readonly #im
  readonly #session
  #hides: ReturnType<typeof setTimeout> | undefined
  #lastSent = { typing: false, at: 0 }

  constructor(im: Pick<Im, 'call' | 'follow' | 'status'>, session: ChatSession) {
    this.#im = im
    this.#session = session
    makeAutoObservable(this)
  }

  /** Starts to receive signals that the peer is typing. Returns a function that stops this. */
  follow(): () => void {
    const stop = this.#im.follow({
      onCustomNotifications: ({ notifications }) => notifications.forEach(this.#received),
      onReceiveMessages: ({ messages }) => {
        if (messages.some(({ conversationId, isSelf }) => conversationId === this.#session.conversationId && !isSelf)) this.show(false)
      },
    })
    return () => {
      stop()
      clearTimeout(this.#hides)
    }
  }

  show(typing: boolean): void {
    clearTimeout(this.#hides)
    this.peerIsTyping = typing
    if (typing) this.#hides = setTimeout(() => this.show(false), hideAfter)
  }

  /** Tells the peer that the user is typing, or has stopped. */
  send(typing: boolean): void {
    const now = Date.now()
    const isKnown = typing === this.#lastSent.typing && (!typing || now - this.#lastSent.at < repeatAfter)
    if (this.#session.type !== P2P || isKnown) return
    this.#lastSent = { typing, at: now }
    const { conversationId } = this.#session
    if (this.#im.status === 'logined') void this.#im.call('sendCustomNotification', { conversationId, typing })
  }

  readonly #received = ({ senderId, conversationType, content }: CustomNotification): void => {
    const { typing } = readJsonRecord(content)
    if (senderId === this.#session.target && conversationType === P2P && typing !== undefined) this.show(parseLooseBool(typing))
  }
}
