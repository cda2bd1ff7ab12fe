import type { OwnMedia } from './own-media.ts'

/** What a connection needs of the call it belongs to. */
export interface ConnectionOwner {
  readonly own: OwnMedia
  /** What comes from a person from now on. */
  receive(accountId: string, voice?: RTCRtpReceiver, picture?: RTCRtpReceiver): void
  /** Whether anything arrives. */
  setFlowing(isFlowing: boolean): void
}

/** Carries voices and pictures: between two browsers, or through the server. */
export interface Connection {
  /** The own voice or picture is another one, or none. */
  renew(): void
  close(): void
}

/** Browsers themselves believe in a dead connection for half a minute. */
const silentAtMost = 3000
/** A new one takes its time over a bad line, and more each time it was not enough. */
const madeWithin = 5000
const madeWithinAtMost = 40_000
const looksEvery = 500

/** Has the connection made anew whenever nothing arrives any more, as after a change of network. */
export class Watch {
  readonly #timer = setInterval(() => void this.look(), looksEvery)
  #arrived = 0
  #flowedAt = performance.now()
  #triedAt = performance.now()
  #patience = madeWithin
  /** It stays until the next one comes. */
  #left: RTCPeerConnection | undefined

  constructor(
    private readonly peer: () => RTCPeerConnection | undefined,
    private readonly setFlowing: (isFlowing: boolean) => void,
    private readonly tryAgain: (silentFor: number) => void,
  ) {}

  close(): void {
    clearInterval(this.#timer)
  }

  private async look(): Promise<void> {
    const peer = this.peer()
    const arrived = await countArrived(peer)
    const now = performance.now()
    if (arrived > 0 && arrived !== this.#arrived) this.#flowedAt = now
    this.#arrived = arrived
    this.setFlowing(arrived > 0 && now - this.#flowedAt < silentAtMost)
    const isBeingMade = this.#triedAt >= this.#flowedAt
    if (!isBeingMade) this.#patience = madeWithin
    // Where the browser itself has lost hope, more time would not help.
    const hasFailed = peer !== this.#left && peer?.connectionState === 'failed'
    const patience = hasFailed ? madeWithin : this.#patience
    if (isBeingMade ? now - this.#triedAt < patience : now - this.#flowedAt < silentAtMost) return
    if (isBeingMade) this.#patience = Math.min(this.#patience * 2, madeWithinAtMost)
    this.#triedAt = now
    this.#left = peer
    this.tryAgain(now - this.#flowedAt)
  }
}

/** Also counts the signs of life between the two ends: nothing else comes from somebody without microphone and camera. */
async function countArrived(peer: RTCPeerConnection | undefined): Promise<number> {
  let arrived = 0
  if (peer) for (const { bytesReceived = 0, responsesReceived = 0 } of (await peer.getStats()).values()) arrived += bytesReceived + responsesReceived
  return arrived
}
