import type { OrderKind } from '#common/cashier.ts'
import { formatChinaTime } from '#common/china-time.ts'
import type { Asset } from '#common/ledger.ts'
import type { ListPage } from '#common/pages.ts'
import { inLanguage, type Language, type Text } from '#common/text.ts'
import type { AssetRecord, OrderRecord } from '#common/wallet.ts'
import type { Reader } from '#server/core/database.ts'
import { type PageQuery, pageOf } from '#server/core/pages.ts'

interface RecordRequest {
  account: string
  language: Language
}

const readTitle = (title: string, language: Language) => inLanguage(JSON.parse(title) as Text, language)

export function assetRecords(db: Reader, { account, language }: RecordRequest, asset: Asset, query: PageQuery): Promise<ListPage<AssetRecord>> {
  const entries = db.selectFrom('ledger').selectAll().where('accountId', '=', account).where('asset', '=', asset)
  return pageOf(entries, query, rows =>
    rows.map(({ id, title, amount, balance, at }) => ({
      recordId: String(id),
      title: readTitle(title, language),
      amount,
      balanceAfter: balance,
      createTime: formatChinaTime(at),
    })),
  )
}

export async function orderRecords(
  db: Reader,
  { account, language }: RecordRequest,
  kind: OrderKind,
  query: PageQuery,
): Promise<ListPage<OrderRecord> & { total: number }> {
  const orders = db.selectFrom('orders').where('accountId', '=', account).where('kind', '=', kind)
  const count = orders.select(({ fn }) => fn.countAll<number>().as('total')).executeTakeFirstOrThrow()
  const newest = pageOf(orders.selectAll(), query, rows =>
    rows.map(({ id, title, method, status, cents, coins, givenBack, createdAt, paidAt }) => ({
      id: String(id),
      title: readTitle(title, language),
      kind,
      method,
      status,
      amount: method === 'coin' ? coins : cents,
      givenBack,
      createTime: formatChinaTime(createdAt),
      ...(paidAt > 0 ? { payTime: formatChinaTime(paidAt) } : {}),
    })),
  )
  const [{ total }, page] = await Promise.all([count, newest])
  return { ...page, total }
}
