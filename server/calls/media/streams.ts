import type { Track } from 'node-datachannel'
import {
  ahead,
  beginsKeyframe,
  clockReport,
  extensionAt,
  Feedback,
  feedbackParts,
  isFeedback,
  keyframeRequest,
  lostPacketsIn,
  resendRequest,
} from './packets.ts'

export type Kind = 'audio' | 'video'

/** Ids of the header extensions, the same for all browsers. */
export const Extension = { level: 1, sentAt: 2, number: 3 } as const

interface Packet {
  number: number
  time: number
  bytes: Buffer
}

const ticksPerMs = { audio: 48, video: 90 } as const
const keptPackets = 256
const mostResendRequests = 5
const keyframeInterval = 300

/** Sends and receives packets on one track. Sending may fail, since the track can close before this thread is notified. */
class PacketTrack {
  constructor(
    private readonly track: Track,
    onPacket: (packet: Buffer) => void,
  ) {
    track.onMessage(packet => {
      try {
        onPacket(packet as Buffer)
      } catch {
        // Ignores invalid packets.
      }
    })
  }

  send(packet: Buffer): boolean {
    try {
      return this.track.isOpen() && this.track.sendMessageBinary(packet)
    } catch {
      return false
    }
  }
}

/** Audio or video that a member sends. */
export class IncomingStream {
  readonly receivers = new Set<OutgoingStream>()
  /** Stream id (SSRC) in the received packets. 0 before the first one. */
  stream = 0
  /** Bytes received in the current second. */
  bytes = 0
  private readonly track: PacketTrack
  private highest: number | undefined
  private readonly kept: Packet[] = []
  private readonly lost = new Map<number, number>()
  private keyframeAskedAt = 0

  constructor(
    readonly kind: Kind,
    track: Track,
    private readonly arrived: (packet: Buffer) => void,
  ) {
    this.track = new PacketTrack(track, packet => (isFeedback(packet) ? this.forwardSenderReport(packet) : this.receive(packet)))
  }

  tell(feedback: Buffer): void {
    this.track.send(feedback)
  }

  /** Requests lost packets again, at most `mostResendRequests` times each. */
  askAgain(): void {
    for (const [number, times] of this.lost) {
      if (times < mostResendRequests) this.lost.set(number, times + 1)
      else this.lost.delete(number)
    }
    if (this.lost.size > 0) this.tell(resendRequest(this.stream, [...this.lost.keys()]))
  }

  /** Requests a keyframe. Members who need one at the same time share it. */
  askKeyframe(): void {
    const now = performance.now()
    if (this.kind === 'audio' || !this.stream || now - this.keyframeAskedAt < keyframeInterval) return
    this.keyframeAskedAt = now
    this.tell(keyframeRequest(this.stream))
  }

  find(number: number): Packet | undefined {
    const packet = this.kept[number % keptPackets]
    return packet?.number === number ? packet : undefined
  }

  private receive(bytes: Buffer): void {
    const packet = { number: bytes.readUInt16BE(2), time: bytes.readUInt32BE(4), bytes }
    const step = this.highest === undefined ? 1 : ahead(packet.number, this.highest)
    this.stream = bytes.readUInt32BE(8)
    this.bytes += bytes.length
    this.arrived(bytes)
    if (this.kind === 'video') {
      for (let missing = 1; missing < Math.min(step, 100); missing++) this.lost.set((packet.number - missing) & 0xffff, 0)
      this.lost.delete(packet.number)
      this.kept[packet.number % keptPackets] = packet
    }
    if (step > 0) this.highest = packet.number
    const canBegin = this.kind === 'audio' || beginsKeyframe(bytes)
    for (const receiver of this.receivers) receiver.forward(packet, canBegin)
    if (step > 1) this.askAgain()
  }

  private forwardSenderReport(packet: Buffer): void {
    for (const { kind, body } of feedbackParts(packet))
      if (kind === Feedback.clock) for (const receiver of this.receivers) receiver.forwardSenderReport(body)
  }
}

/** Packets to one member in the current second, on all tracks. */
interface Sent {
  packets: number
  again: number
}

/** A track on which a member receives another one's audio or video. Its packet numbers have no gap when the source changes. */
export class OutgoingStream {
  source: IncomingStream | undefined
  private readonly track: PacketTrack
  private waitsForKeyframe = true
  private numberShift = 0
  private timeShift = 0
  private last = { number: 0, time: 0, at: 0 }

  constructor(
    private readonly kind: Kind,
    private readonly stream: number,
    track: Track,
    private readonly sent: Sent,
    private readonly isConnected: () => boolean,
    private readonly onBandwidthEstimate: (body: Buffer) => void,
  ) {
    this.track = new PacketTrack(track, packet => isFeedback(packet) && this.answer(packet))
  }

  /** Switches the track to another stream, or to none. Returns false if it is the same as before. */
  show(source: IncomingStream | undefined): boolean {
    if (this.source === source) return false
    this.source?.receivers.delete(this)
    this.source = source
    this.waitsForKeyframe = true
    source?.receivers.add(this)
    return true
  }

  /** Sends a packet to the member. This overwrites the packet's header, so `number` and `time` hold the original values. */
  forward({ number, time, bytes }: Packet, canBegin: boolean): void {
    const at = performance.now()
    if (this.waitsForKeyframe) {
      if (!canBegin) {
        if (this.isConnected()) this.source?.askKeyframe()
        return
      }
      const pause = this.last.at && Math.round((at - this.last.at) * ticksPerMs[this.kind])
      this.numberShift = this.last.number + 1 - number
      this.timeShift = this.last.time + pause - time
    }
    const own = { number: (number + this.numberShift) & 0xffff, time: (time + this.timeShift) >>> 0, at }
    bytes.writeUInt16BE(own.number, 2)
    bytes.writeUInt32BE(own.time, 4)
    bytes.writeUInt32BE(this.stream, 8)
    // Replaces the sending time. Otherwise, the browser would measure the sender's connection together with its own.
    const sentAt = extensionAt(bytes, Extension.sentAt)
    if (sentAt) bytes.writeUIntBE(Math.floor(at * 262.144) & 0xffffff, sentAt, 3)
    if (!this.track.send(bytes)) return
    this.sent.packets++
    if (this.waitsForKeyframe || ahead(own.number, this.last.number) > 0) this.last = own
    this.waitsForKeyframe = false
  }

  forwardSenderReport(report: Buffer): void {
    if (!this.waitsForKeyframe) this.track.send(clockReport(report, this.stream, this.timeShift))
  }

  private answer(packet: Buffer): void {
    for (const { kind, body } of feedbackParts(packet)) {
      if (kind === Feedback.estimate) this.onBandwidthEstimate(body)
      else if (body.length < 12 || body.readUInt32BE(8) !== this.stream) continue
      else if (kind === Feedback.keyframe) this.source?.askKeyframe()
      else if (kind === Feedback.lost && !this.waitsForKeyframe) for (const number of lostPacketsIn(body)) this.sendAgain(number)
    }
  }

  /** Sends a lost packet again. Limited to about a tenth of all packets, because more would overload a weak connection. */
  private sendAgain(number: number): void {
    const packet = this.source?.find((number - this.numberShift) & 0xffff)
    if (packet && ++this.sent.again < 20 + this.sent.packets / 10) this.forward(packet, false)
  }
}
