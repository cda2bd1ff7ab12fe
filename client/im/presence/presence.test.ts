import { afterEach, expect, test, vi } from 'vitest'
import { OFFLINE, ONLINE, PRESENCE_ANNOUNCEMENT } from '#common/im/records.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import type { Im } from '#im/sdk/types.ts'
import { Presence } from './presence.ts'

afterEach(() => vi.unstubAllGlobals())

function started(status: Im['status'] = 'logined') {
  const asked: string[][] = []
  const im = fakeIm({ status, answers: { subscribeUserStatus: ({ accountIds }) => ({ code: asked.push(accountIds) && 0, data: [] }) } })
  const presence = new Presence(im)
  presence.start()
  return { presence, im, asked, tell: im.tell }
}

/** Replaces the server. Returns functions that answer its requests, in their order. */
function backend() {
  const answers: ((reply: object) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise(resolve => answers.push(reply => resolve(Response.json(reply)))))
  return answers
}

test('the app subscribes to each shown account once, and to all of them again after a reconnect', async () => {
  backend()
  const { presence, im, asked, tell } = started('connecting')
  const shown = Array.from({ length: 150 }, (_, index) => `p${index}`)
  await presence.watch(shown)
  expect(asked).toEqual([])
  im.status = 'logined'
  tell('onDataSync', { type: 'main', state: 'completed' })
  await expect.poll(() => asked.map(part => part.length)).toEqual([100, 50])
  await presence.watch([...shown, 'new'])
  expect(asked[2]).toEqual(['new'])
})

test('an account is shown with the last status that arrived, and settings made on another device apply here, too', () => {
  const { presence, tell } = started()
  const announcement = (accountId: string) => ({
    accountId,
    statusType: PRESENCE_ANNOUNCEMENT,
    extension: JSON.stringify({ type: 'presence', invisible: 1, stealthAccounts: ['anna'] }),
  })
  const login = (accountId: string, statusType: number) => ({ accountId, statusType, extension: '' })
  tell('onUserStatusChanged', { statuses: [login('ben', ONLINE), login('anna', ONLINE), announcement('anna'), login('anna', OFFLINE)] })
  expect([presence.isOnline('ben'), presence.isOnline('anna'), presence.selfInvisible]).toEqual([true, false, false])
  tell('onUserStatusChanged', { statuses: [announcement('me')] })
  expect([presence.selfInvisible, [...presence.stealthAccounts]]).toEqual([true, ['anna']])
})

test('a change that the server refuses is undone, without undoing other changes', async () => {
  const answers = backend()
  const { presence } = started()
  const anna = presence.setStealthForAccount('anna', true)
  const ben = presence.setStealthForAccount('ben', true)
  expect([...presence.stealthAccounts]).toEqual(['anna', 'ben'])
  answers[1]?.({ code: 0, data: {} })
  answers[0]?.({ code: 1000, message: 'no' })
  expect([await anna, await ben, [...presence.stealthAccounts]]).toEqual([false, true, ['ben']])

  const hiding = presence.setInvisible(true)
  expect([presence.selfInvisible, await presence.setInvisible(false)]).toEqual([true, false])
  answers[2]?.({ code: 1000 })
  expect([await hiding, presence.selfInvisible]).toEqual([false, false])
})
