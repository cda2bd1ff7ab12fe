import type { MallProduct, MallProductDetail } from '#common/mall.ts'
import type { ListPage } from '#common/pages.ts'
import { inLanguage, type Language } from '#common/text.ts'
import type { App } from '#server/core/app.ts'
import { type ListPageQuery, pageOfList } from '#server/core/pages.ts'
import { refuse } from '#server/core/refusal.ts'
import { type Product, pictureIndexOf, pictures, picturesOf, type Shop } from './shop.ts'
import { findReservedPieces } from './stock.ts'
import { terms } from './terms.ts'

interface ProductRequest {
  app: App
  language: Language
}

export function listProducts(
  { app, language }: ProductRequest,
  { products }: Shop,
  { categoryId, ...place }: ListPageQuery & { categoryId?: string },
): Promise<ListPage<MallProduct>> {
  const offered = categoryId ? products.filter(({ category }) => category === categoryId) : products
  return pageOfList(offered, place, async shown => {
    const taken = await findReservedPieces(app.db.read, shown)
    return Promise.all(
      shown.map(async product => {
        const [mainImage = ''] = await picturesOf(app, product)
        const { id, name, skus } = product
        const coins = skus.map(sku => sku.coins).filter(price => price > 0)
        return {
          id,
          name: inLanguage(name, language),
          mainImage,
          minPriceCents: Math.min(...skus.map(({ cents }) => cents)),
          minPriceCoins: coins.length > 0 ? Math.min(...coins) : 0,
          salesCount: salesOf(product, taken),
        }
      }),
    )
  })
}

export async function readProduct({ app, language }: ProductRequest, { products }: Shop, productId: string): Promise<MallProductDetail> {
  const product = products.find(({ id }) => id === productId) ?? refuse(['商品不存在', 'This product does not exist'])
  const { id, name, code, detail, skus } = product
  const [shown, detailHtml, taken] = await Promise.all([
    picturesOf(app, product),
    pictures.html(app, detail, language),
    findReservedPieces(app.db.read, [product]),
  ])
  return {
    id,
    name: inLanguage(name, language),
    productCode: code,
    pictures: shown,
    detailHtml,
    payMethods: product.payMethods,
    freightTip: inLanguage(terms.content().freightTip, language),
    salesCount: salesOf(product, taken),
    skus: skus.map(sku => ({
      id: sku.id,
      specText: inLanguage(sku.spec, language),
      priceCents: sku.cents,
      priceCoins: sku.coins,
      stock: Math.max(0, sku.supplied - (taken.get(sku.id) ?? 0)),
      picture: pictureIndexOf(product, sku),
    })),
  }
}

const salesOf = ({ skus }: Product, taken: Map<string, number>) => skus.reduce((sum, { id }) => sum + (taken.get(id) ?? 0), 0)
