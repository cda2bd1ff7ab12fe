import { afterAll, beforeAll, expect, test } from 'vitest'
import type { MallCategory, MallProduct, MallProductDetail } from '#common/mall.ts'
import type { ListPage } from '#common/pages.ts'
import { startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'
import { Shop, shop } from './shop.ts'

let server: TestServer
let anna: TestAccount
beforeAll(async () => {
  server = await startTestServer()
  anna = await server.account()
})
afterAll(() => server.close())

const list = async (query: string) => (await anna.get<ListPage<MallProduct>>(`/api/mall/products?${query}`)).data ?? { list: [] }

test('people find each product in the list of the shop, and in that of its category', async () => {
  const found: MallProduct[] = []
  for (let after: string | undefined = ''; after !== undefined; ) {
    const page: ListPage<MallProduct> = await list(`size=7${after && `&after=${after}`}`)
    found.push(...page.list)
    after = page.next
  }
  expect(found.map(({ id }) => id)).toEqual(shop.content().products.map(({ id }) => id))
  const categories = (await anna.get<MallCategory[]>('/api/mall/categories')).data ?? []
  const sorted = await Promise.all(categories.map(({ id }) => list(`categoryId=${id}&size=50`)))
  expect(sorted.every(({ list }) => list.length > 0)).toBe(true)
  expect(sorted.flatMap(({ list }) => list)).toHaveLength(found.length)
  for (const { id, minPriceCents } of found) {
    const { data } = await anna.get<MallProductDetail>(`/api/mall/products/${id}`)
    expect(data?.skus.some(({ priceCents }) => priceCents === minPriceCents)).toBe(true)
    expect((await server.server.http.inject(data?.pictures[0] ?? '')).headers['content-type']).toBe('image/webp')
  }
})

test('a shop file with repeated ids or a price of 0 is rejected', () => {
  const product = (id: string, sku: object = {}) => ({
    id,
    category: 'a',
    name: ['杯', 'Mug'],
    pictures: ['mug-blue.webp'],
    skus: [{ id: `${id}-1`, spec: ['蓝', 'Blue'], cents: 100, supplied: 1, ...sku }],
  })
  const problemOf = (...products: object[]) =>
    Shop.safeParse({ categories: [{ id: 'a', name: ['生活', 'Home'] }], products }).error?.issues[0]?.message
  expect(problemOf(product('x'), product('y'))).toBeUndefined()
  expect(problemOf(product('x'), product('y', { id: 'x-1' }))).toMatch('variants have the same id')
  expect(problemOf(product('x', { cents: 0 }))).toMatch('>0')
})
