import { beforeEach, expect, test, vi } from 'vitest'
import { People } from '#im/people/people.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import { session } from '#im/session.ts'
import { stored } from '#platform/storage.ts'
import { OwnBubbleStyle } from './own-bubble-style.ts'

beforeEach(() => stored.clear())

/** The user's profile on the service, and a device that is signed in. */
function setUp(extension: object) {
  const service = { extension, isAway: false }
  const profile = () => (service.isAway ? { code: -1 } : { data: [{ accountId: 'me', serverExtension: JSON.stringify(extension) }] })
  const im = fakeIm({
    answers: {
      getUserList: profile,
      updateSelfUserProfile({ serverExtension = '' }) {
        if (!service.isAway) Object.assign(extension, JSON.parse(serverExtension))
        return profile()
      },
    },
  })
  session.setAccount('me')
  const people = new People(im)
  const start = () => {
    const style = new OwnBubbleStyle(people, im)
    style.start()
    return style
  }
  return { service, im, people, start }
}

test('a style chosen offline is used at once, survives a restart, and is stored in the profile after a reconnect', async () => {
  const { service, im, people, start } = setUp({ vip: 1, bubbleStyle: 'pink' })
  const before = start()
  await people.refresh('me')
  expect(before.current.id).toBe('pink')
  service.isAway = true
  expect([before.select('teal'), before.current.id]).toEqual([true, 'teal'])

  const own = start()
  expect(own.current.id).toBe('teal')
  service.isAway = false
  im.tell('onDataSync', { type: 'main', state: 'completed' })
  await vi.waitFor(() => expect(own.unsent).toBeUndefined())
  expect([service.extension, own.current.id]).toEqual([{ vip: 1, bubbleStyle: 'teal' }, 'teal'])

  Object.assign(service.extension, { bubbleStyle: 'olive' })
  await people.refresh('me')
  expect([own.current.id, start().current.id]).toEqual(['olive', 'olive'])
})

test('a VIP style is used only while the user has VIP', async () => {
  const { service, people, start } = setUp({ vip: 0, bubbleStyle: 'pink' })
  const own = start()
  await people.refresh('me')
  expect([own.current.id, own.select('teal'), own.current.id]).toEqual(['default', false, 'default'])
  Object.assign(service.extension, { vip: 1 })
  await people.refresh('me')
  expect([own.current.id, own.select('teal'), own.current.id]).toEqual(['pink', true, 'teal'])
})
