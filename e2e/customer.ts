import { randomInt, randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import type { BackendCall, CallAnswer, CallInput } from '#common/backend.ts'
import type { PlacedOrder } from '#common/cashier.ts'
import { type BackendReply, ReplyCode } from '#common/reply.ts'
import { receiver } from '#server/addresses/testing.ts'
import { pool } from '#server/lottery/prizes.ts'
import { shop } from '#server/mall/shop.ts'
import { reasons } from '#server/reports/reasons.ts'
import { spirits } from '#server/spirit/spirits.ts'
import { tiers } from '#server/wallet/tiers.ts'

const oneOf = <Thing>(things: readonly Thing[]) => things[randomInt(things.length)] as Thing

/** Only a few products, so that they are soon sold out. */
const offers = [...shop.content().offers.values()].slice(0, 4)
/** Milliseconds. If a server takes longer to respond, the customer tries another one. */
const responseTimeout = 2000
/** Average milliseconds between two actions. If they came faster, rate limits would refuse some. */
const actionInterval = 700

type Post = BackendCall & `POST ${string}`

/** Behaves like the app: a request without a response is repeated with the same idempotency key, at any server. */
export class Customer {
  /** Number of actions that the servers have confirmed. */
  readonly done = { orders: 0, draws: 0, checkIns: 0, adoptions: 0, reports: 0 }
  /** Orders for which money was paid. */
  readonly paid = new Set<string>()
  hasLeft = false

  constructor(
    readonly account: { id: string; token: string },
    /** Accounts to report. The first one is a friend, and both friends try to adopt the virtual pet of their chat. */
    private readonly others: readonly [friend: string, ...string[]],
    private readonly anyPort: () => number | undefined,
    /** Id of a message that this customer has read, as evidence for a report. */
    private readonly lastRead: () => string | undefined = () => undefined,
  ) {}

  async act(isOpen: () => boolean): Promise<void> {
    await this.adopt()
    const address = await this.ask('POST /api/mall/addresses', { ...receiver, regionCode: '', isDefault: true })
    const actions = [() => this.buy(address?.id ?? ''), () => this.topUp(), () => this.draw(), () => this.checkIn(), () => this.report()]
    while (isOpen()) {
      await oneOf(actions)()
      await pause(Math.random() * 2 * actionInterval)
    }
  }

  private async buy(addressId: string): Promise<void> {
    const { sku } = oneOf(offers)
    const isCoin = Math.random() < 0.5
    const qty = isCoin ? 1 : randomInt(1, 10)
    const price = qty * (isCoin ? sku.coins : sku.cents)
    const order = await this.ask('POST /api/mall/orders', { skuId: sku.id, qty, addressId, price, paymentMethod: isCoin ? 'coin' : 'alipay' })
    if (!order) return
    this.done.orders++
    // Some customers cancel an order while they are paying for it.
    const cancelled = Math.random() < 0.3 && this.ask('POST /api/mall/orders/:orderId/cancel', undefined, order.mallOrderId)
    await Promise.all([cancelled, this.pay(order)])
  }

  private async topUp(): Promise<void> {
    const { id: tierCode, cents: price } = oneOf(tiers.content())
    const order = await this.ask('POST /api/coin/recharge', { tierCode, price, paymentMethod: 'alipay' })
    if (!order) return
    this.done.orders++
    await this.pay(order)
  }

  private async pay({ orderId, paymentMethod }: PlacedOrder): Promise<void> {
    if (paymentMethod === 'coin') return
    const params = await this.ask('POST /api/pay/start', { orderId })
    if (!params || !('orderString' in params)) return
    const outcome = Math.random() < 0.8 ? 'paid' : 'cancelled'
    const payment = { ticket: params.orderString, outcome } as const
    // Payment providers may report the same payment several times.
    const answers = await Promise.all([this.ask('POST /api/pay/cashier', payment), this.ask('POST /api/pay/cashier', payment)])
    if (outcome === 'paid' && answers.some(Boolean)) this.paid.add(orderId)
  }

  private async draw(): Promise<void> {
    const { cost } = pool.content()
    const drawn = (await this.ask('POST /api/lottery/draw', { price: 0 })) ?? (await this.ask('POST /api/lottery/draw', { price: cost }))
    if (drawn) this.done.draws++
  }

  private async checkIn(): Promise<void> {
    if (await this.ask('POST /api/check-in', undefined)) this.done.checkIns++
  }

  private async adopt(): Promise<void> {
    const [template] = spirits.content().templates
    if (await this.ask('POST /api/spirit/adopt', { peerAccount: this.others[0], templateId: template?.id ?? '' })) this.done.adoptions++
  }

  private async report(): Promise<void> {
    const chatMsgIds = [this.lastRead() ?? []].flat()
    const report = { type: oneOf(reasons.content()).id, targetType: 'user', targetId: oneOf(this.others), content: '广告', chatMsgIds } as const
    if (await this.ask('POST /api/report/submit', report)) this.done.reports++
  }

  /** Requests the deletion of the account. "Session ended" is a success, too: the first response was lost, and this is the retry. */
  async leave(): Promise<void> {
    const { code } = await this.answerTo('POST /api/user/cancel', {})
    this.hasLeft = code === ReplyCode.ok || code === ReplyCode.sessionEnded
  }

  /** Undefined if the server has refused the request. */
  private async ask<Call extends Post>(call: Call, input: CallInput<Call>, id?: string): Promise<CallAnswer<Call> | undefined> {
    const { code, data } = await this.answerTo(call, input, id)
    return code === ReplyCode.ok ? data : undefined
  }

  private async answerTo<Call extends Post>(call: Call, input: CallInput<Call>, id = ''): Promise<BackendReply<CallAnswer<Call>>> {
    const key = randomUUID()
    const path = call.replace('POST ', '').replace(/:\w+/, id)
    for (let attempt = 1; ; attempt++) {
      try {
        const signal = AbortSignal.timeout(responseTimeout)
        const response = await fetch(`http://127.0.0.1:${this.anyPort()}${path}`, {
          method: 'POST',
          headers: {
            authorization: `Bearer ${this.account.token}`,
            'content-type': 'application/json',
            'idempotency-key': key,
            'request-attempt': String(attempt),
          },
          body: JSON.stringify(input ?? {}),
          signal,
        })
        if (response.ok) return await response.json()
      } catch {}
      await pause(100)
    }
  }
}
