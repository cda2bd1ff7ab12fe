import { expect, test } from 'vitest'
import { findRegion } from './region-sheet.tsx'

test.each([
  ['the first region if none is chosen yet', '', ['北京市', '北京市', '东城区']],
  ['the region that was chosen before', '330106', ['浙江省', '杭州市', '西湖区']],
  ['the first city of a newly chosen province', '630000', ['青海省', '西宁市', '城东区']],
  ['the first district of a newly chosen city', '330200', ['浙江省', '宁波市', '海曙区']],
])('the wheels for an address show %s', (_, code, names) => {
  const { province, city, district } = findRegion(code)
  expect([province?.text, city?.text, district?.text]).toEqual(names)
})
