import { OrderKind, OrderStatus } from '#common/cashier.ts'
import type { Reader } from '#server/core/database.ts'
import type { Customer } from './customer.ts'

/**
 * Compares the ledger, orders, lottery draws and stock with each other, and with what the servers have told the customers.
 * Returns all contradictions.
 */
export async function findContradictions(db: Reader, customers: readonly Customer[]): Promise<string[]> {
  const [entries, orders, mallOrders, draws, stock, growth, pairs, reports, users] = await Promise.all([
    db.selectFrom('ledger').selectAll().orderBy('id').execute(),
    db.selectFrom('orders').selectAll().execute(),
    db.selectFrom('mallOrders').selectAll().execute(),
    db.selectFrom('lotteryDraws').selectAll().execute(),
    db.selectFrom('mallStock').selectAll().execute(),
    db.selectFrom('growth').selectAll().execute(),
    db.selectFrom('spiritPairs').selectAll().execute(),
    db.selectFrom('reports').selectAll().execute(),
    db.selectFrom('users').selectAll().where('cancelAskedAt', 'is not', null).execute(),
  ])
  const contradictions: string[] = []
  const expectSame = (what: string, found: unknown, wanted: unknown) => {
    if (JSON.stringify(found) !== JSON.stringify(wanted)) contradictions.push(`${what}: ${JSON.stringify(found)} and not ${JSON.stringify(wanted)}`)
  }

  const leaving = customers.filter(({ hasLeft }) => hasLeft).map(({ account }) => account.id)
  expectSame('who gives up the account', users.map(({ id }) => id).sort(), leaving.sort())
  for (const { account, done, paid } of customers) {
    const isTheirs = ({ accountId }: { accountId: string }) => accountId === account.id
    const [ownOrders, ownDraws] = [orders.filter(isTheirs), draws.filter(isTheirs)]
    for (const asset of ['COIN', 'EXP'] as const) {
      const own = entries.filter(entry => isTheirs(entry) && entry.asset === asset)
      let balance = 0
      for (const { amount } of own) balance += amount
      expectSame(`${asset} of ${account.id}`, own.at(-1)?.balance ?? 0, balance)
      if (own.some(entry => entry.balance < 0)) contradictions.push(`${account.id} had less than nothing`)
      if (asset === 'EXP') expectSame(`growth of ${account.id}`, growth.find(isTheirs)?.experience ?? 0, balance)
    }

    const moved = ownOrders.flatMap(({ id, status, kind, item, coins }) => {
      if (status !== OrderStatus.paid) return []
      const amount = kind === OrderKind.recharge ? Number(item) : -coins
      return amount === 0 ? [] : [`order ${id}: ${amount}`]
    })
    const won = ownDraws.flatMap(({ id, cost, prize }) => {
      const { coins } = JSON.parse(prize) as { coins: number }
      return [...(cost > 0 ? [`draw ${id}: ${-cost}`] : []), ...(coins > 0 ? [`prize ${id}: ${coins}`] : [])]
    })
    const coins = entries.filter(entry => isTheirs(entry) && entry.asset === 'COIN')
    const explained = coins.filter(({ house }) => house !== 'tasks').map(({ key, amount }) => `${key}: ${amount}`)
    expectSame(`what moved the Pevo of ${account.id}`, explained.sort(), [...moved, ...won].sort())
    const found = {
      orders: ownOrders.length,
      draws: ownDraws.length,
      checkIns: coins.filter(({ house }) => house === 'tasks').length,
      adoptions: pairs.filter(({ adoptedBy }) => adoptedBy === account.id).length,
      reports: reports.filter(isTheirs).length,
    }
    expectSame(`what was done for ${account.id}`, found, done)

    for (const { id, method, status, cents, givenBack } of ownOrders) {
      if (method === 'coin') continue
      const [isHandedOver, isGivenBack] = [status === OrderStatus.paid, givenBack === cents]
      expectSame(`order ${id}, handed over or given back`, Number(isHandedOver) + Number(isGivenBack), Number(paid.has(String(id))))
    }
  }

  for (const { id, status, paymentId } of mallOrders) {
    const payments = orders.filter(order => order.kind === OrderKind.mall && order.item === String(id) && order.status === OrderStatus.paid)
    expectSame(
      `payments of ${id}, which is ${status}`,
      payments.map(payment => payment.id),
      status === 'PENDING_SHIP' ? [paymentId] : [],
    )
  }
  for (const { skuId, taken } of stock) {
    const held = mallOrders.filter(order => order.skuId === skuId && order.status !== 'CLOSED')
    expectSame(
      `pieces of ${skuId}`,
      taken,
      held.reduce((sum, { qty }) => sum + qty, 0),
    )
  }
  return contradictions
}
