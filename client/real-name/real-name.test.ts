import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'
import { confirm } from '#ui/dialogs.tsx'
import { openPage } from '#ui/navigation.tsx'
import { showAppToast } from '#ui/toast.tsx'
import { ensureRealNameVerified } from './ensure-real-name.ts'
import { RealNameForm } from './real-name-form.ts'

vi.mock('#ui/dialogs.tsx', () => ({ confirm: vi.fn() }))
vi.mock('#ui/toast.tsx', () => ({ showAppToast: vi.fn() }))
vi.mock('#ui/navigation.tsx', () => ({ definePage: () => {}, openPage: vi.fn() }))

const page = { signal: new AbortController().signal, close: vi.fn(), back() {}, onBack: undefined, isTop: true, titleId: '', kept: {} }
const fetch = vi.fn<typeof globalThis.fetch>()
const photo = new File([], 'card.png')
const answer = (reply: object) => fetch.mockImplementation(async () => Response.json(reply))
beforeEach(() => {
  vi.resetAllMocks()
  vi.stubGlobal('fetch', fetch)
})
afterEach(() => vi.unstubAllGlobals())

test('only a complete form is sent, without the photos, and the page closes when the name is verified', async () => {
  const form = new RealNameForm(page)
  const submit = async () => {
    await form.submit()
    return vi.mocked(showAppToast).mock.lastCall?.[0]
  }
  expect(await submit()).toBe('请填写真实姓名')
  form.setName(' 李安娜 ')
  expect(await submit()).toBe('请填写身份证号')
  form.setIdCard('110 10119960418')
  expect(await submit()).toBe('身份证号格式不对')
  form.setIdCard('000000 19960418 018x 等')
  expect(await submit()).toBe('请上传身份证的正面照')
  form.front.add([photo])
  expect(await submit()).toBe('请上传身份证的反面照')
  form.back.add([photo])
  expect(fetch).not.toHaveBeenCalled()

  answer({ code: 1000, message: '身份证号有误' })
  expect([await submit(), page.close.mock.calls]).toEqual(['身份证号有误', []])
  answer({ code: 0 })
  expect([await submit(), page.close.mock.calls]).toEqual(['认证已通过', [[true]]])
  expect(JSON.parse(String(fetch.mock.lastCall?.[1]?.body))).toEqual({ realName: '李安娜', idCard: '00000019960418018x' })
})

test.each([
  ['a verified person may go on', { code: 0, data: { status: 'approved' } }, undefined, true],
  ['a person may go on if the service does not respond', { code: 500 }, undefined, true],
  ['a person who declines the verification may not go on', { code: 0, data: {} }, false, false],
  ['a person who leaves the page without verification may not go on', { code: 0, data: { status: 'rejected' } }, undefined, false],
  ['a person who then verifies their name may go on', { code: 0, data: {} }, true, true],
])('%s', async (_, reply, proves, passes) => {
  answer(reply)
  vi.mocked(confirm).mockResolvedValue(proves !== false)
  vi.mocked(openPage).mockResolvedValue(proves)
  expect(await ensureRealNameVerified()).toBe(passes)
})

test('a person with a verified name is not asked again', async () => {
  session.accountId = 'me'
  people.keep([{ accountId: 'me', serverExtension: '{"realNameVerified":1}' } as never])
  expect([await ensureRealNameVerified(), fetch.mock.calls]).toEqual([true, []])
})
