import { expect, test } from 'vitest'
import { Arrivals } from './arrivals.ts'

/** Decodes a report about received packets: its number, the number of its first packet, and which packets have arrived. */
function read(report: Buffer | undefined) {
  if (!report) return undefined
  const came = Array.from({ length: report.readUInt16BE(14) }, (_, index) => {
    const chunk = report.readUInt16BE(20 + 2 * Math.floor(index / 7))
    return ((chunk >> (12 - 2 * (index % 7))) & 3) > 0
  })
  return { report: report[19], first: report.readUInt16BE(12), came }
}

test.each<[string, number[][], (number | boolean)[][]]>([
  [
    'the second report contains packets that were lost between two reports',
    [[7, 9], [12]],
    [
      [7, true, false, true],
      [10, false, false, true],
    ],
  ],
  [
    'packet numbers start again after 65535',
    [[65_534], [65_535, 0], [1]],
    [
      [65_534, true],
      [65_535, true, true],
      [1, true],
    ],
  ],
  [
    'without packets, there is no report',
    [[7], [], [], [8]],
    [
      [7, true],
      [8, true],
    ],
  ],
  [
    'a packet that arrives after its report is ignored',
    [[7, 9], [8], [10]],
    [
      [7, true, false, true],
      [10, true],
    ],
  ],
  [
    'after a long gap, the next report starts behind it',
    [[7], [408, 409], [411]],
    [
      [7, true],
      [408, true, true],
      [410, false, true],
    ],
  ],
  [
    'after a gap of more than 32768 packets, the next report also starts behind it',
    [[7], [40_000], [40_001]],
    [
      [7, true],
      [40_000, true],
      [40_001, true],
    ],
  ],
  [
    'the packets of a slightly shorter gap are reported as missing',
    [[7], [8 + 399]],
    [
      [7, true],
      [8, ...Array(399).fill(false), true],
    ],
  ],
])('%s', (_, packets, expected) => {
  const arrivals = new Arrivals()
  const reports = packets.flatMap(numbers => {
    for (const number of numbers) arrivals.add(number, 1000)
    return read(arrivals.report(1)) ?? []
  })
  expect(reports).toEqual(expected.map(([first, ...came], report) => ({ report, first, came })))
})
