import type { ImReply, ImRequest } from '#common/im/operations.ts'

/** The service's end of the wire, for tests that turn the clock. Each answer takes 10 ms. */
export class FakeService {
  readonly sockets: FakeSocket[] = []
  /** Without a network no socket opens. */
  isAway = false
  /** `undefined`: no answer at all. */
  answer: (request: ImRequest) => Partial<ImReply> | undefined = ({ op }) => ({ data: op })

  openSocket = () => {
    const socket = new FakeSocket(this)
    this.sockets.push(socket)
    return socket as unknown as WebSocket
  }

  /** What was asked over each socket. */
  get asked() {
    return this.sockets.map(({ asked }) => asked)
  }
}

class FakeSocket {
  readyState = 0
  /** Only looks alive, as after a sleep. */
  isDead = false
  readonly asked: string[] = []
  onopen: (() => void) | null = null
  onclose: (() => void) | null = null
  onmessage: ((message: { data: string }) => void) | null = null

  constructor(private readonly service: FakeService) {
    setTimeout(() => (service.isAway ? this.onclose?.() : this.open()), 10)
  }

  open(): void {
    this.readyState = 1
    this.onopen?.()
  }

  send(text: string): void {
    const request = JSON.parse(text) as ImRequest
    this.asked.push(request.op)
    if (this.isDead) return
    const login = { data: { seq: 0, fullReload: false, serverTime: Date.now() } }
    const reply = request.op === 'login' ? login : this.service.answer(request)
    if (reply) this.say({ id: request.id, code: 0, ...reply })
    if (request.op === 'login') this.say({ event: 'onDataSync', data: { type: 'main', state: 'completed' } })
  }

  close(): void {}

  private say(frame: object): void {
    setTimeout(() => this.onmessage?.({ data: JSON.stringify(frame) }), 10)
  }
}
