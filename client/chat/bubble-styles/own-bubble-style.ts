import { makeAutoObservable, runInAction } from 'mobx'
import { type BubbleStyle, findBubbleStyle } from '#common/bubble-styles.ts'
import { succeeded } from '#common/im/codes.ts'
import { readJsonRecord } from '#common/lenient.ts'
import { type People, people } from '#im/people/people.ts'
import { im } from '#im/sdk/im.ts'
import { readExtension } from '#im/sdk/message-extension.ts'
import type { Im, Message } from '#im/sdk/types.ts'
import { session } from '#im/session.ts'
import { log } from '#platform/log.ts'
import { stored } from '#platform/storage.ts'

const key = 'chat_bubble_style_id'

/** The style of the user's own bubbles. It is stored in the profile, so all devices share it. */
export class OwnBubbleStyle {
  /** Chosen on this device, but not stored in the profile yet. */
  unsent: string | undefined
  readonly #people
  readonly #service

  constructor(known: Pick<People, 'user' | 'badgesOf' | 'refresh'> = people, service: Pick<Im, 'call' | 'on'> = im) {
    this.#people = known
    this.#service = service
    makeAutoObservable(this)
    service.on('onDataSync', () => void this.send())
  }

  start(): void {
    this.unsent = stored.text(key)
  }

  /** Falls back to the default style if the chosen one needs VIP, and the user no longer has it. */
  get current(): BubbleStyle {
    const user = this.#people.user(session.accountId)
    const style = findBubbleStyle(this.unsent ?? readJsonRecord(user?.serverExtension).bubbleStyle)
    return style.isVipOnly && user && !this.isVip ? findBubbleStyle('default') : style
  }

  get isVip(): boolean {
    return this.#people.badgesOf(session.accountId).vip
  }

  /** Takes effect at once, even offline. Returns false if the style needs VIP. */
  select(id: string): boolean {
    if (findBubbleStyle(id).isVipOnly && !this.isVip) return false
    this.unsent = id
    stored.setText(key, id)
    void this.send()
    return true
  }

  private async send(): Promise<void> {
    const id = this.unsent
    if (id === undefined) return
    const { code, errorDetails } = await this.#service.call('updateSelfUserProfile', { serverExtension: JSON.stringify({ bubbleStyle: id }) })
    if (!succeeded(code)) return log(`BubbleStyleService: 同步气泡样式到用户资料失败 - ${errorDetails ?? code}`)
    await this.#people.refresh(session.accountId)
    runInAction(() => {
      if (this.unsent !== id) return
      this.unsent = undefined
      stored.remove(key)
    })
  }
}
export const ownBubbleStyle = new OwnBubbleStyle()
session.onStart(() => ownBubbleStyle.start())

export const bubbleStyleOf = (message: Message): BubbleStyle =>
  message.isSelf ? ownBubbleStyle.current : findBubbleStyle(readExtension(message).senderBubble)

/** Adds the bubble style to a message, so that receivers see it, too. */
export function withOwnBubble(message: Message): Message {
  const { id } = ownBubbleStyle.current
  // Receivers draw messages without an extension in the default style.
  if (id === 'default' && !message.serverExtension) return message
  return { ...message, serverExtension: JSON.stringify({ ...readJsonRecord(message.serverExtension), senderBubble: id }) }
}
