import { makeObservable, observable, runInAction } from 'mobx'
import { vi } from 'vitest'
import { ImCode } from '#common/im/codes.ts'
import type { ImArgs, ImOperation, ImReply, ImRequest, LoginAnswer } from '#common/im/operations.ts'
import { Listeners } from './listeners.ts'
import type { ClientEvents, Im, ImResult, LoginStatus } from './types.ts'

/** A chat service for tests with fake timers. Each reply takes 10 ms. */
export class FakeService {
  readonly sockets: FakeSocket[] = []
  /** True: sockets do not open. */
  isOffline = false
  login: Partial<LoginAnswer> = {}
  /** Returns the reply to a request. `undefined`: no reply. */
  reply: (request: ImRequest) => Partial<ImReply> | undefined = ({ op }) => ({ data: op })

  openSocket = () => {
    const socket = new FakeSocket(this)
    this.sockets.push(socket)
    return socket as unknown as WebSocket
  }

  /** The operations that were requested over each socket. */
  get requests() {
    return this.sockets.map(({ requests }) => requests)
  }
}

class FakeSocket {
  readyState = 0
  /** Looks open, but does not reply, as after the device has slept. */
  isDead = false
  readonly requests: string[] = []
  onopen: (() => void) | null = null
  onclose: (() => void) | null = null
  onmessage: ((message: { data: string | Blob }) => void) | null = null

  constructor(private readonly service: FakeService) {
    setTimeout(() => (service.isOffline ? this.onclose?.() : this.open()), 10)
  }

  open(): void {
    this.readyState = 1
    this.onopen?.()
  }

  send(text: string): void {
    const request = JSON.parse(text) as ImRequest
    this.requests.push(request.op)
    if (this.isDead) return
    const login = { data: { seq: 0, fullReload: false, serverTime: Date.now(), ...this.service.login } }
    const reply = request.op === 'login' ? login : this.service.reply(request)
    if (reply) this.deliver(JSON.stringify({ id: request.id, code: 0, ...reply }))
    if (request.op === 'login') this.deliver(JSON.stringify({ event: 'onDataSync', data: { type: 'main', state: 'completed' } }))
  }

  close(): void {}

  deliver(data: string | Blob): void {
    setTimeout(() => this.onmessage?.({ data }), 10)
  }
}

type Answer = Partial<ImResult<unknown>>
export type Answers = { [Op in ImOperation]?: Answer | Promise<Answer> | ((args: ImArgs<Op>) => Answer | Promise<Answer>) }

/**
 * A fake `Im` for tests of features. Each request succeeds, with the data in `answers`, which a test may change at any time.
 * `parts` replace other members of `Im`.
 */
export function fakeIm({ answers = {}, ...parts }: { answers?: Answers } & Partial<Record<keyof Im, unknown>> = {}) {
  const listeners = new Listeners()
  const call = vi.fn(async (operation: ImOperation, args?: unknown): Promise<ImResult<unknown>> => {
    const answer = answers[operation] as Answer | ((args: unknown) => Answer) | undefined
    return { code: ImCode.ok, ...(await (typeof answer === 'function' ? answer(args) : answer)) }
  })
  const tell = <Event extends keyof ClientEvents>(event: Event, data: ClientEvents[Event]) => runInAction(() => listeners.notify(event, data))
  const { on, follow } = listeners
  const im = makeObservable({ account: 'me', status: 'logined', on, follow, ...parts, call, tell, answers }, { status: observable })
  return im as unknown as Im & { status: LoginStatus; call: typeof call; tell: typeof tell; answers: Answers }
}
