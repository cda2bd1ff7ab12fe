import WebSocket from 'ws'
import { newMessageId } from '#common/im/ids.ts'
import type { ImArgs, ImOperation } from '#common/im/operations.ts'
import { MessageType, P2P, type TEAM } from '#common/im/records.ts'
import type { Tovrel } from '../e2e/tovrel.ts'

const text = '今天天气不错，下班以后一起去江边走走吧？'.repeat(5).slice(0, 100)

export interface Account {
  id: string
  token: string
  imToken: string
}

/** A connected device of one account, which reports replies and messages as they arrive. */
export class BenchDevice {
  onReply: () => void = () => {}
  onMessage: (clientId: string) => void = () => {}
  private sent = 0

  private constructor(
    readonly id: string,
    private readonly socket: WebSocket,
  ) {}

  /** `unpacks`: lets the server compress its replies, as it does for the app. They are not read, but `onReply` is called. */
  static async connect(port: number, { id, imToken }: Account, unpacks = false): Promise<BenchDevice> {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/im`, { perMessageDeflate: false })
    const person = new BenchDevice(id, socket)
    await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
    await new Promise<void>(resolve => {
      socket.on('message', (data, isPacked) => {
        if (isPacked) return person.onReply()
        const frame = JSON.parse(String(data))
        if (frame.event === 'onDataSync') resolve()
        else if (frame.event === 'onReceiveMessages') {
          const [{ senderId, messageClientId }] = frame.data.messages
          // Ignores the device's own messages, which it also receives if servers share a database.
          if (senderId !== id) person.onMessage(messageClientId)
        } else if (frame.code) throw new Error(`refused: ${data}`)
        else if (frame.id > 0) person.onReply()
      })
      socket.send(JSON.stringify({ id: 0, op: 'login', args: { accountId: id, imToken, unpacks } }))
    })
    return person
  }

  ask<Op extends ImOperation>(op: Op, args: ImArgs<Op>): void {
    this.socket.send(JSON.stringify({ id: ++this.sent, op, args }))
  }

  /** Sends a request and waits for the reply. */
  request<Op extends ImOperation>(op: Op, args: ImArgs<Op>): Promise<void> {
    return new Promise(resolve => {
      this.onReply = resolve
      this.ask(op, args)
    })
  }

  send(receiverId: string, conversationType: typeof P2P | typeof TEAM = P2P): string {
    const messageClientId = newMessageId()
    this.ask('sendMessage', { message: { messageClientId, conversationType, receiverId, messageType: MessageType.text, text } })
    return messageClientId
  }

  leave(): void {
    this.socket.close()
  }
}

/** Connects pairs of people. If there are several servers, the people of a pair use different ones. */
export async function connectPairs(accounts: Account[], servers: readonly Pick<Tovrel, 'port'>[]): Promise<[BenchDevice, BenchDevice][]> {
  const people = await Promise.all(accounts.map((account, index) => BenchDevice.connect(servers[index % servers.length]?.port ?? 0, account)))
  const pairs = people.flatMap((one, index): [BenchDevice, BenchDevice][] => {
    const other = people[index + 1]
    return index % 2 === 0 && other ? [[one, other]] : []
  })
  // Sends a first message in each pair. It also creates the conversation, so measuring it would distort the result.
  await Promise.all(
    pairs.map(async ([one, other]) => {
      const arrived = new Promise<void>(resolve => {
        other.onMessage = () => resolve()
      })
      one.send(other.id)
      await arrived
    }),
  )
  return pairs
}

/** Milliseconds from sending each message until it arrives, in ascending order. */
export async function measureDelivery(pairs: [BenchDevice, BenchDevice][], eachSecond: number, seconds: number): Promise<number[]> {
  const sentAt = new Map<string, number>()
  const times: number[] = []
  const total = eachSecond * seconds
  return new Promise(resolve => {
    for (const person of pairs.flat()) {
      person.onMessage = clientId => {
        times.push(performance.now() - (sentAt.get(clientId) ?? Number.NaN))
        sentAt.delete(clientId)
        if (times.length === total) resolve(times.sort((a, b) => a - b))
      }
    }
    const began = performance.now()
    let sent = 0
    const timer = setInterval(() => {
      const due = Math.min(total, ((performance.now() - began) / 1000) * eachSecond)
      for (; sent < due; sent++) {
        const pair = pairs[sent % pairs.length]
        if (!pair) break
        const [from, to] = Math.floor(sent / pairs.length) % 2 ? pair : [pair[1], pair[0]]
        const before = performance.now()
        sentAt.set(from.send(to.id), before)
      }
      if (sent === total) clearInterval(timer)
    }, 1)
  })
}

/** A percentile of the values: `share` 0.5 is the median. */
export const percentile = (sorted: readonly number[], share: number) => sorted[Math.floor(sorted.length * share)] ?? Number.NaN
