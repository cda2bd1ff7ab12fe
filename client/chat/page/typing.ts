import { makeAutoObservable } from 'mobx'
import { type CustomNotification, P2P } from '#common/im/records.ts'
import { parseLooseBool, readJsonRecord } from '#common/lenient.ts'

const shownFor = 6000
/** Told again while the typing goes on, so that the other side does not stop showing it. */
const toldAgainAfter = 3000

/** Who of the two is typing right now. */
export class Typing {
  peerIsTyping = false
  private ends: ReturnType<typeof setTimeout> | undefined
  private told = { typing: false, at: 0 }

  constructor(
    private readonly peer: string,
    private readonly tell: (typing: boolean) => void,
  ) {
    makeAutoObservable<Typing, 'peer' | 'tell' | 'ends' | 'told'>(this, { peer: false, tell: false, ends: false, told: false })
  }

  received({ senderId, conversationType, content }: CustomNotification): void {
    const { typing } = readJsonRecord(content)
    if (senderId === this.peer && conversationType === P2P && typing !== undefined) this.show(parseLooseBool(typing))
  }

  show(typing: boolean): void {
    clearTimeout(this.ends)
    this.peerIsTyping = typing
    if (typing) this.ends = setTimeout(() => this.show(false), shownFor)
  }

  set(typing: boolean): void {
    const now = Date.now()
    if (typing === this.told.typing && (!typing || now - this.told.at < toldAgainAfter)) return
    this.told = { typing, at: now }
    this.tell(typing)
  }

  dispose(): void {
    clearTimeout(this.ends)
  }
}
