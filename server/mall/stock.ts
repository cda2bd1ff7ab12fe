import { sql } from 'kysely'
import type { Reader, Tx } from '#server/core/database.ts'
import { statement } from '#server/core/statement.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'
import type { Product, Sku } from './shop.ts'

/** Number of pieces of a variant that are sold or reserved. */
interface StockRow {
  skuId: string
  productId: string
  taken: number
}

declare module '#server/core/database.ts' {
  interface Tables {
    mallStock: StockRow
  }
}

export const stockTables: Migrations = {
  'mall stock': db =>
    createTable(
      db,
      'mallStock',
      { skuId: 'text', productId: 'text', taken: 'number' },
      { key: ['skuId'], clustered: true, indexes: { mallStockByProduct: ['productId'] } },
    ),
}

/** Locks the stock of a variant. Many people may buy the last piece at the same moment. */
export const lockStock = (tx: Tx, skuId: string) => tx.lock(stockLock(skuId))
export const stockLock = (skuId: string) => `stock of ${skuId}`

/** Reserves pieces. Returns false if too few are left. A single statement does both, so no piece is sold twice. */
export async function reservePieces(tx: Tx, { product, sku }: { product: Product; sku: Sku }, pieces: number): Promise<boolean> {
  if (pieces > sku.supplied) return false
  const taken = await take(tx, { skuId: sku.id, productId: product.id, pieces, most: sku.supplied - pieces })
  return taken.length > 0
}

const take = statement<{ skuId: string; productId: string; pieces: number; most: number }>()((db, value) =>
  db
    .insertInto('mallStock')
    .values({ skuId: value('skuId'), productId: value('productId'), taken: value('pieces') })
    .onConflict(conflict =>
      conflict.column('skuId').doUpdateSet({ taken: sql`"mallStock".taken + excluded.taken` }).where('mallStock.taken', '<=', value('most')),
    )
    .returning('taken'),
)

export async function returnPieces(tx: Tx, skuId: string, pieces: number): Promise<void> {
  await tx
    .updateTable('mallStock')
    .set({ taken: sql`taken - cast(${pieces} as bigint)` })
    .where('skuId', '=', skuId)
    .execute()
}

/** Sold and reserved pieces, by the variant's id. Variants without any are missing. */
export async function findReservedPieces(db: Reader, products: readonly Product[]): Promise<Map<string, number>> {
  if (products.length === 0) return new Map()
  const ids = products.map(({ id }) => id)
  const rows = await db.selectFrom('mallStock').select(['skuId', 'taken']).where('productId', 'in', ids).execute()
  return new Map(rows.map(({ skuId, taken }) => [skuId, taken]))
}
