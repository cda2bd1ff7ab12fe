import type { CallCandidate, CallSignal, IceServer } from '#common/calls.ts'
import { log } from '#platform/log.ts'
import { type Connection, type ConnectionOwner, Watch } from './connection.ts'

/** Browsers that have not found each other so long need help. */
const foundWithin = 4000

/** In kilobits a second. Browsers begin so carefully that the first picture alone would take a second. */
const startRate = 1000

interface Parties extends ConnectionOwner {
  readonly peerId: string
  /** The caller offers, the called answers. */
  readonly isCaller: boolean
  readonly iceServers: Promise<IceServer[]>
  tell(signal: CallSignal): void
  /** No way leads to the other browser. It goes on looking for one. */
  needHelp(): void
}

/** The connection between two browsers. When it breaks, a new one takes its place. */
export class DirectConnection implements Connection {
  /** Numbers the connections, so that what was said about an earlier one is known. */
  #attempt = 0
  #peer: RTCPeerConnection | undefined
  /** Those that came before the description they belong to. */
  #candidates: { attempt: number; candidate: CallCandidate }[] = []
  #isClosed = false
  readonly #watch

  constructor(private readonly call: Parties) {
    this.#watch = new Watch(
      () => this.#peer,
      isFlowing => call.setFlowing(isFlowing),
      silentFor => {
        // Who does not even answer is away for a moment, and no server would help.
        if (silentFor > foundWithin && this.#peer?.remoteDescription) call.needHelp()
        this.tryAgain()
      },
    )
    if (call.isCaller) void this.offer()
  }

  async hear(signal: CallSignal): Promise<void> {
    if ('again' in signal) return this.offer()
    if ('candidate' in signal) this.#candidates.push(signal)
    else if (signal.description.type === 'offer') return this.answer(signal.attempt, signal.description)
    else if (signal.attempt === this.#attempt && this.#peer) await this.#peer.setRemoteDescription(startingQuickly(signal.description))
    await this.takeCandidates()
  }

  renew(): void {
    const { voice, picture } = this.call.own
    for (const { sender, receiver } of this.#peer?.getTransceivers() ?? []) {
      sender.replaceTrack((receiver.track.kind === 'audio' ? voice : picture) ?? null).catch(error => log(`[Calls] ${error}`))
    }
  }

  close(): void {
    this.#isClosed = true
    this.#watch.close()
    this.#peer?.close()
  }

  private tryAgain(): void {
    if (this.call.isCaller) void this.offer()
    else this.call.tell({ again: true })
  }

  private async offer(): Promise<void> {
    // Also later than those of a page that was loaded anew.
    const peer = await this.open(Math.max(this.#attempt + 1, Date.now()))
    if (!peer) return
    for (const kind of ['audio', 'video']) peer.addTransceiver(kind, { direction: 'sendrecv' })
    await this.describe(peer)
  }

  private async answer(attempt: number, offer: RTCSessionDescriptionInit): Promise<void> {
    const peer = attempt > this.#attempt ? await this.open(attempt) : undefined
    if (!peer) return
    await peer.setRemoteDescription(startingQuickly(offer))
    for (const transceiver of peer.getTransceivers()) transceiver.direction = 'sendrecv'
    await this.describe(peer)
    await this.takeCandidates()
  }

  private async open(attempt: number): Promise<RTCPeerConnection | undefined> {
    this.#attempt = attempt
    this.#peer?.close()
    this.#peer = undefined
    const iceServers = await this.call.iceServers
    if (this.#isClosed || attempt !== this.#attempt) return undefined
    const peer = new RTCPeerConnection({ iceServers, bundlePolicy: 'max-bundle' })
    peer.onicecandidate = ({ candidate }) => {
      if (!candidate?.candidate) return
      const { sdpMid, sdpMLineIndex } = candidate
      this.call.tell({ attempt, candidate: { candidate: candidate.candidate, sdpMid, sdpMLineIndex } })
    }
    this.#peer = peer
    return peer
  }

  private async describe(peer: RTCPeerConnection): Promise<void> {
    const attempt = this.#attempt
    const [voice, picture] = peer.getReceivers()
    this.call.receive(this.call.peerId, voice, picture)
    this.renew()
    await peer.setLocalDescription()
    const { type, sdp = '' } = peer.localDescription ?? {}
    if (type === 'offer' || type === 'answer') this.call.tell({ attempt, description: { type, sdp } })
  }

  private async takeCandidates(): Promise<void> {
    if (!this.#peer?.remoteDescription) return
    const all = this.#candidates
    this.#candidates = all.filter(({ attempt }) => attempt > this.#attempt)
    for (const { attempt, candidate } of all) {
      if (attempt === this.#attempt) await this.#peer?.addIceCandidate(candidate).catch(error => log(`[Calls] ${error}`))
    }
  }
}

const startingQuickly = ({ type, sdp }: RTCSessionDescriptionInit): RTCSessionDescriptionInit => ({
  type,
  sdp: sdp?.replace(/a=rtpmap:(\d+) VP8\/90000\r\n/, `$&a=fmtp:$1 x-google-start-bitrate=${startRate}\r\n`),
})
