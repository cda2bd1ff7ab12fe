import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Address, addressLimits, type NewAddress } from '#common/addresses.ts'
import { startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'
import { findReceiver } from './addresses.ts'
import { receiver } from './testing.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const home: NewAddress = {
  ...receiver,
  regionCode: '330106',
  isDefault: false,
}
const addAddress = async (anna: TestAccount, change: Partial<NewAddress> = {}) => {
  const { data } = await anna.post<Address>('/api/mall/addresses', { ...home, ...change })
  if (!data) throw new Error('It was not kept')
  return data
}
const addressesOf = async (anna: TestAccount) => (await anna.get<Address[]>('/api/mall/addresses')).data ?? []

test('an account has at most one default address, even if two phones choose one at once, and it comes first', async () => {
  const anna = await server.account()
  await Promise.all([addAddress(anna, { isDefault: true }), addAddress(anna, { isDefault: true })])
  const { id } = await addAddress(anna, { detailAddress: ' 公司 ' })
  await anna.put(`/api/mall/addresses/${id}/default`)
  expect((await addressesOf(anna)).map(({ isDefault }) => isDefault)).toEqual([true, false, false])
  expect((await addressesOf(anna))[0]).toEqual({ ...home, id, detailAddress: '公司', isDefault: true })
})

test('an account cannot read, change, delete or order to the address of another one', async () => {
  const [anna, mallory] = [await server.account(), await server.account()]
  const { id } = await addAddress(anna, { isDefault: true })
  const place = `/api/mall/addresses/${id}`
  await Promise.all([mallory.put(place, { ...home, detailAddress: '别处' }), mallory.put(`${place}/default`), mallory.delete(place)])
  expect(await addressesOf(mallory)).toEqual([])
  expect(await addressesOf(anna)).toEqual([{ ...home, id, isDefault: true }])
  await expect(findReceiver(server.app.db.read, mallory.id, Number(id))).rejects.toThrow('does not exist')
})

test('the server refuses an incomplete address, and more addresses than the limit', async () => {
  const anna = await server.account()
  const refused: [Partial<NewAddress>, string][] = [
    [{ receiverName: ' ' }, '请填写收件人姓名'],
    [{ receiverMobile: '23800000001' }, '请填写正确的手机号'],
    [{ receiverMobile: '138000000012' }, '请填写正确的手机号'],
    [{ city: '' }, '请选择省市区'],
    [{ detailAddress: '' }, '请填写详细地址'],
  ]
  for (const [change, message] of refused) expect(await anna.post('/api/mall/addresses', { ...home, ...change })).toMatchObject({ message })
  for (let count = 0; count < addressLimits.ofAccount; count++) await addAddress(anna, { district: '', receiverMobile: ' 13800000001 ' })
  expect((await anna.post('/api/mall/addresses', home)).message).toContain('太多')
})
