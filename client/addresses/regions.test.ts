import { expect, test } from 'vitest'
import { findRegion } from './region-sheet.tsx'

test.each([
  ['the first ones to begin with', '', ['北京市', '北京市', '东城区']],
  ['what was chosen before', '330106', ['浙江省', '杭州市', '西湖区']],
  ['the first ones of another province', '630000', ['青海省', '西宁市', '城东区']],
  ['the first one of another city', '330200', ['浙江省', '宁波市', '海曙区']],
])('the wheels show %s', (_, code, names) => {
  const { province, city, district } = findRegion(code)
  expect([province?.text, city?.text, district?.text]).toEqual(names)
})
