import { makeAutoObservable, observableShallow } from 'mobx'
import { sameMessage } from '#common/im/ids.ts'
import type { MessageRef } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'

/** The messages of a chat that are being picked, to do something with all of them. */
export class Selection {
  isOpen = false
  private readonly picked = new Map<string, Message>()

  constructor() {
    makeAutoObservable<Selection, 'picked'>(this, { picked: observableShallow, has: false })
  }

  /** In the order in which they were picked. */
  get messages(): Message[] {
    return [...this.picked.values()]
  }

  /** Observable. */
  has({ messageClientId }: Message): boolean {
    return this.picked.has(messageClientId)
  }

  start(first: Message): void {
    this.isOpen = true
    this.toggle(first)
  }

  toggle(message: Message): void {
    if (!this.picked.delete(message.messageClientId)) this.picked.set(message.messageClientId, message)
  }

  /** Deleted or taken back meanwhile. */
  drop(refs: readonly MessageRef[]): void {
    for (const message of this.messages) if (refs.some(ref => sameMessage(ref, message))) this.picked.delete(message.messageClientId)
  }

  end(): void {
    this.isOpen = false
    this.picked.clear()
  }
}
