import { beforeEach, expect, test, vi } from 'vitest'
import { stored } from '#platform/storage.ts'
import { runUpdateCheck } from './start-check.ts'
import { checkForAppUpdate, type UpdateOffer } from './update-check.ts'
import { showUpdateDialog } from './update-dialog.tsx'

vi.mock('./update-check.ts', () => ({ checkForAppUpdate: vi.fn() }))
vi.mock('./update-dialog.tsx', () => ({ showUpdateDialog: vi.fn() }))
vi.mock('#ui/navigation.tsx', () => ({ topPageName: () => 'main' }))

const offer: UpdateOffer = { forced: true, link: '', notes: '', version: '2.0' }
const check = vi.mocked(checkForAppUpdate)
const reload = vi.fn()

beforeEach(() => {
  stored.clear()
  vi.clearAllMocks()
  vi.stubGlobal('location', { reload })
})

test('a slow answer holds up nobody, and an update that can wait is offered when it comes', async () => {
  check.mockReturnValue(new Promise(resolve => setTimeout(resolve, 50, { ...offer, forced: false })))
  expect(await runUpdateCheck()).toBe(false)
  expect(showUpdateDialog).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(showUpdateDialog).toHaveBeenCalled())
  expect(reload).not.toHaveBeenCalled()
})

test('a forced update ends what has begun, and every start until it is taken, or no longer asked for', async () => {
  check.mockResolvedValue(offer)
  await runUpdateCheck()
  await vi.waitFor(() => expect(reload).toHaveBeenCalled())
  expect(await runUpdateCheck()).toBe(true)
  check.mockRejectedValue(new Error('没有网络'))
  expect(await runUpdateCheck()).toBe(true)
  expect(showUpdateDialog).toHaveBeenCalledTimes(2)
  check.mockResolvedValue(undefined)
  expect(await runUpdateCheck()).toBe(false)
  check.mockRejectedValue(new Error('没有网络'))
  expect(await runUpdateCheck()).toBe(false)
})
