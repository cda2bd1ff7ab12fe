import { afterEach, expect, test, vi } from 'vitest'
import { pickFiles } from '#platform/pick-files.ts'
import { showAppToast } from '#ui/toast.tsx'
import { type Purpose, pick } from './picking.ts'

vi.mock('#platform/pick-files.ts')
vi.mock('#ui/toast.tsx', () => ({ showAppToast: vi.fn() }))
afterEach(() => vi.clearAllMocks())

const megabyte = 1024 * 1024
const file = (type: string, size: number) => Object.defineProperty(new File([], 'a', { type }), 'size', { value: size })
const pictures = (count: number) => Array.from({ length: count }, () => file('image/png', 1))

test.each<[string, Purpose, number, File[], number, string[]]>([
  ['two more pictures can be chosen beside seven', 'circlePictures', 7, pictures(2), 2, []],
  ['of three more pictures beside seven, one is left out', 'circlePictures', 7, pictures(3), 2, ['最多选 9 张图片']],
  ['a video of exactly the largest size can be sent', 'chat', 0, [file('video/mp4', 200 * megabyte)], 1, []],
  [
    'a video that is too large is left out, the files beside it are not',
    'chat',
    0,
    [...pictures(1), file('video/mp4', 200 * megabyte + 1), ...pictures(1)],
    2,
    ['当前文件大小超出200M发送限制，请重新选择'],
  ],
  ['a large photo can be chosen, because it is compressed later', 'feedback', 4, [file('image/jpeg', 30 * megabyte)], 1, []],
])('%s', async (_, purpose, chosen, files, taken, said) => {
  vi.mocked(pickFiles).mockResolvedValueOnce(files)
  expect(await pick(purpose, { chosen })).toHaveLength(taken)
  expect(vi.mocked(showAppToast).mock.calls.flat()).toEqual(said)
})

test.each<[Purpose, number, string]>([
  ['circlePictures', 9, '最多选 9 张图片'],
  ['circleVideo', 1, '最多选 1 个视频'],
  ['report', 5, '最多上传 5 张图片'],
  ['banAppeal', 5, '最多上传5张图片'],
])('the album does not open for %s if %i files are chosen already', async (purpose, chosen, said) => {
  expect(await pick(purpose, { chosen })).toEqual([])
  expect([vi.mocked(pickFiles).mock.calls.length, vi.mocked(showAppToast).mock.calls]).toEqual([0, [[said]]])
})
