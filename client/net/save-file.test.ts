import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { language } from '#ui/language.ts'
import { saveFile } from './save-file.ts'

const link = { href: '', download: '', click: vi.fn() }
beforeEach(() => {
  vi.stubGlobal('document', { createElement: () => link })
  vi.stubGlobal('navigator', { userAgent: 'Android' })
  link.click.mockReset()
})
afterEach(() => vi.unstubAllGlobals())

const answer = (type: string, status = 200) => vi.stubGlobal('fetch', async () => new Response('x', { status, headers: { 'content-type': type } }))

test.each([
  ['image/jpeg', 'a', 'a.jpg'],
  ['image/png', 'a.png', 'a.png'],
  ['video/quicktime', 'a', 'a.mov'],
  ['video/x-matroska', 'a', 'a.mkv'],
])('a file of the type %s is saved with the right extension', async (type, name, saved) => {
  answer(type)
  expect([await saveFile('/files/a', name), link.download]).toEqual([true, saved])
})

test.each([
  ['a web page instead of a picture', 'text/html; charset=utf-8', 200, '网络连不上，请检查网络设置'],
  ['a deleted file', 'image/jpeg', 404, '请求的内容不存在'],
])('%s is not saved, and the person reads why', async (_, type, status, why) => {
  language.choose('zh')
  answer(type, status)
  await expect(saveFile('/files/a', 'a')).rejects.toThrow(why)
  expect(link.click).not.toHaveBeenCalled()
})

test('iPhones open their share sheet, and after a long download only with another tap', async () => {
  answer('image/jpeg')
  const share = vi.fn().mockRejectedValueOnce(new DOMException('', 'NotAllowedError')).mockResolvedValueOnce(undefined)
  vi.stubGlobal('navigator', { userAgent: 'iPhone', canShare: () => true, share })
  const tapAgain = vi.fn(async () => true)
  expect(await saveFile('/files/a', 'a', { tapAgain })).toBe(false)
  expect([share.mock.calls.length, tapAgain.mock.calls.length, link.click.mock.calls.length]).toEqual([2, 1, 0])
})
