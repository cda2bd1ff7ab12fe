import { beforeEach, expect, test, vi } from 'vitest'
import { stored } from '#platform/storage.ts'
import { mustUpdateFirst, offerUpdate } from './start-check.ts'
import { checkForAppUpdate, type UpdateOffer } from './update-check.ts'
import { showUpdateDialog } from './update-dialog.tsx'

vi.mock('./update-check.ts', () => ({ checkForAppUpdate: vi.fn() }))
vi.mock('./update-dialog.tsx', () => ({ showUpdateDialog: vi.fn() }))

const offer: UpdateOffer = { forced: true, link: '', notes: '', version: '2.0' }
const check = vi.mocked(checkForAppUpdate)
const reload = vi.fn()

beforeEach(() => {
  stored.clear()
  vi.clearAllMocks()
  vi.stubGlobal('location', { reload })
})

test('the app starts without waiting for the update check, and then offers an optional update', async () => {
  expect(await mustUpdateFirst()).toBe(false)
  expect(check).not.toHaveBeenCalled()
  check.mockResolvedValue({ ...offer, forced: false })
  await offerUpdate()
  expect(showUpdateDialog).toHaveBeenCalled()
  expect(reload).not.toHaveBeenCalled()
})

test('a forced update stops the app and each further start until it is installed or withdrawn', async () => {
  check.mockResolvedValue(offer)
  await offerUpdate()
  expect(reload).toHaveBeenCalled()
  expect(await mustUpdateFirst()).toBe(true)
  check.mockRejectedValue(new Error('没有网络'))
  expect(await mustUpdateFirst()).toBe(true)
  expect(showUpdateDialog).toHaveBeenCalledTimes(2)
  check.mockResolvedValue(undefined)
  expect(await mustUpdateFirst()).toBe(false)
  check.mockRejectedValue(new Error('没有网络'))
  expect(await mustUpdateFirst()).toBe(false)
})
