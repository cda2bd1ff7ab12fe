import { expect, test } from 'vitest'
import { closedPages } from './closed-pages.ts'

/** Pages that stay open in youth mode: people still receive or return earlier orders, and collect the prizes of earlier draws. */
const open = {
  'mall-orders': 'a parcel may be on its way',
  'mall-order': 'and be sent back',
  'lottery-draws': 'what was won before',
  'lottery-prize': 'has an owner',
  'prize-address': 'and somewhere to go',
}

test('youth mode has a rule for each page of the community, the mall and the lottery', () => {
  const files = import.meta.glob('../../{circle,lottery,mall}/**/*.{ts,tsx}', { eager: true, query: '?raw', import: 'default' })
  const pages = Object.values(files).flatMap(code => [...String(code).matchAll(/ definePage\b[^'(]*\('([\w-]+)'/g)].map(([, name]) => name))
  expect(pages.length).toBeGreaterThan(10)
  expect(pages.sort()).toEqual([...closedPages, ...Object.keys(open)].sort())
})
