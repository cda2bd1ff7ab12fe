import { expect, test } from 'vitest'
import { ahead, arrivalReport, bandwidthEstimateIn, beginsKeyframe, extensionAt, feedbackParts, lostPacketsIn, resendRequest } from './packets.ts'

/** Builds a media packet. Its header extension has the id 3 and two bytes. */
const packet = (...payload: number[]) => Buffer.from([0x90, 96, 0, 1, 0, 0, 0, 0, 0, 0, 0, 7, 0xbe, 0xde, 0, 1, 0x31, 0xab, 0xcd, 0, ...payload])

test('packet numbers are compared correctly when they start again after 65535', () => {
  expect([ahead(5, 3), ahead(3, 5), ahead(2, 65_534), ahead(65_534, 2)]).toEqual([2, -2, 4, -4])
})

test('`extensionAt` finds a header extension', () => {
  const at = extensionAt(packet(), 3)
  expect(packet().readUInt16BE(at)).toBe(0xabcd)
  expect(extensionAt(packet(), 2)).toBe(0)
})

test.each([
  ['a whole picture', [0x10, 0x00], true],
  ['a whole picture that is numbered', [0x90, 0x80, 0x81, 0x02, 0x00], true],
  ['a picture that needs earlier ones', [0x10, 0x01], false],
  ['the rest of a picture', [0x00, 0x00], false],
])('whether a packet starts a keyframe: %s', (_, payload, begins) => {
  expect(beginsKeyframe(packet(...payload))).toBe(begins)
})

test('resend requests can be read back, including the packets in their bit mask', () => {
  const [part] = feedbackParts(Buffer.concat([resendRequest(7, [5, 65_535]), resendRequest(8, [1])]))
  expect([part?.kind, [...lostPacketsIn(part?.body ?? Buffer.alloc(0))]]).toEqual(['205/1', [5, 65_535]])
  expect([...lostPacketsIn(Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 10, 0, 0b101]))]).toEqual([10, 11, 13])
})

test('an arrival report contains received packets, with their delays in quarters of a millisecond', () => {
  const report = arrivalReport(7, 100, [64, undefined, 65, 200], 9)
  // The reference time is 64 ms. The packets follow after 0, 1 and 135 ms. The last value takes two bytes.
  expect([...report.subarray(12)]).toEqual([0, 100, 0, 4, 0, 0, 1, 9, 0b11010001, 0b10000000, 0, 4, 2, 28, 0, 0])
})

test('the bandwidth estimate is read as mantissa and exponent', () => {
  const report = Buffer.from([0x8f, 206, 0, 5, 0, 0, 0, 1, 0, 0, 0, 0, 0x52, 0x45, 0x4d, 0x42, 1, (3 << 2) | 1, 0, 1])
  expect(bandwidthEstimateIn(report)).toBe((65_536 + 1) * 8)
})
