import { expect, test, vi } from 'vitest'
import type { MessageRef } from '#common/im/records.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import type { Message } from '#im/sdk/types.ts'
import { ReferredMessages } from './referred-messages.ts'

test('a quoted message is requested until the service replies, and follows changes to the original', async () => {
  const refs = ['a', 'b', 'c'].map(messageClientId => ({ messageClientId }) as MessageRef)
  const stored = refs.slice(0, 2).map(ref => ({ ...ref, text: 'hi' }) as Message)
  const getMessagesByRefs = vi.fn(async () => ({ code: -1, data: [] as Message[] }))
  const im = fakeIm({ getMessagesByRefs })
  const referred = new ReferredMessages(im)
  referred.start()
  const known = () => refs.map(({ messageClientId }) => referred.found.get(messageClientId))

  for (const ref of refs) referred.request(ref)
  await vi.waitFor(() => expect(getMessagesByRefs).toHaveBeenCalledExactlyOnceWith(refs))
  expect(known()).toEqual([undefined, undefined, undefined])
  getMessagesByRefs.mockResolvedValue({ code: 0, data: stored })
  im.tell('onDataSync', { type: 'main', state: 'completed' })
  await vi.waitFor(() => expect(known()).toEqual([...stored, 'gone']))

  const revoked = { ...stored[0], revokeAccountId: 'ben' } as Message
  im.tell('onMessageModified', { message: revoked })
  im.tell('onMessagesDeleted', { refs: refs.slice(1, 2) })
  expect(known()).toEqual([revoked, 'gone', 'gone'])
})
