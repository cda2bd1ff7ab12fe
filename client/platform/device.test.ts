import { expect, test } from 'vitest'
import { readUserAgent } from './device.ts'

test.each([
  ['iPhone; CPU iPhone OS 17_5 like Mac OS X', 'iPhone', '17.5'],
  ['Linux; Android 12; M2102K1C Build/SKQ1.211006.001; wv', 'M2102K1C', '12'],
  ['Linux; U; Android 11; zh-CN; MI 9 Build/RKQ1', 'MI 9', '11'],
  ['Linux; Android 9; SM-G960F', 'SM-G960F', '9'],
  ['Linux; Android 10; K', '', '10'],
  ['Android 14; Mobile; rv:126.0', '', '14'],
  ['Macintosh; Intel Mac OS X 10_15_7', 'Macintosh', '10.15.7'],
  ['X11; Linux x86_64', '', ''],
])('readUserAgent reads model and version of %s', (device, model, platformVersion) => {
  expect(readUserAgent(`Mozilla/5.0 (${device}) AppleWebKit/537.36 (KHTML, like Gecko)`)).toEqual({ model, platformVersion })
})
