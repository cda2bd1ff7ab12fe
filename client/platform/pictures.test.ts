import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fittedSize, pictureForUpload } from './pictures.ts'

const limit = 350 * 1024
let drawnBytes = 0

/** Simulates a browser whose canvas always produces pictures of `drawnBytes` bytes. */
beforeEach(() => {
  const context = { fillRect() {}, drawImage() {} }
  const canvas = { getContext: () => context, toBlob: (done: BlobCallback, type: string) => done(picture(drawnBytes, type)) }
  vi.stubGlobal('document', { createElement: () => canvas })
  vi.stubGlobal('createImageBitmap', async (file: Blob) => {
    if (file.type === 'image/webp') throw new Error('cannot be read')
    return { width: 3000, height: 2000, close() {} }
  })
})
afterEach(() => vi.unstubAllGlobals())

const picture = (bytes: number, type: string) => new Blob([new Uint8Array(bytes)], { type })

test.each([
  ['a photo at the size limit stays unchanged', limit, 'image/jpeg', 1000, false],
  ['a larger photo is compressed', limit + 1, 'image/jpeg', 1000, true],
  ['a copy that is not smaller is not used', limit + 1, 'image/png', limit + 1, false],
  ['a copy without content is not used', limit + 1, 'image/png', 0, false],
  ['a picture that the browser cannot read stays unchanged', limit + 1, 'image/webp', 1000, false],
  ['an animation stays unchanged', limit + 1, 'image/gif', 1000, false],
  ["a photo in the phone's own format is converted, even if that makes it larger", 1000, 'image/heic', 2000, true],
])('%s', async (_, bytes, type, copied, compressed) => {
  drawnBytes = copied
  const file = picture(bytes, type)
  const sent = await pictureForUpload(file)
  expect(sent === file).toBe(!compressed)
  if (compressed) expect(sent.type).toBe('image/jpeg')
})

test('an uploaded picture becomes one that every phone can show', async () => {
  drawnBytes = 10
  const types = ['image/gif', 'image/bmp', 'image/jpeg'].map(async type => (await pictureForUpload(picture(5, type))).type)
  expect(await Promise.all(types)).toEqual(['image/gif', 'image/jpeg', 'image/jpeg'])
})

test.each([
  [4000, 3000, 1920, 1440],
  [1080, 9000, 1080, 9000],
  [2880, 2880, 1440, 1440],
])('a picture of %i x %i pixels is reduced to %i x %i', (width, height, toWidth, toHeight) => {
  expect(fittedSize(width, height)).toEqual({ width: toWidth, height: toHeight })
})
